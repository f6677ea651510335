export interface MainViewFacts {
  /** The member on whom the user has locked the main view. */
  lockedMemid?: string;
  /** The spotlighted members, in the order in which they were chosen. */
  spotlighted: readonly string[];
  /** The last speaker who was spotlighted while speaking. */
  spotlightedSpeaker?: string;
  activeSpeakerId?: string;
  /** The last speaker other than the user. */
  otherSpeakerId?: string;
  /** Another member whose camera is on. */
  otherWithCamera?: string;
}

/** The member in the main view. `undefined` stands for the user. */
export function mainVideoMemid(facts: MainViewFacts): string | undefined {
  const { lockedMemid, spotlighted, spotlightedSpeaker, otherWithCamera } = facts;
  if (lockedMemid) return lockedMemid;
  if (spotlighted.length) return spotlighted.find((memid) => memid === spotlightedSpeaker) ?? spotlighted[0];
  // users don't see themselves while another camera is on
  return otherWithCamera ? (facts.otherSpeakerId ?? otherWithCamera) : facts.activeSpeakerId;
}

/** The next active speaker. A speaker in the main view stays there, even if others are louder. */
export function nextSpeaker(speakers: readonly string[], current?: string, mainView?: string) {
  const stays = current !== undefined && current === mainView && speakers.includes(current);
  return stays ? current : (speakers[0] ?? current);
}
