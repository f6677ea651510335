export interface MainViewFacts {
  /** The member to whom the person has locked the main view. */
  lockedMemid?: string;
  /** Spotlighted members, the first one first. */
  spotlighted: readonly string[];
  /** The latest speaker of those who were spotlighted when they spoke. */
  spotlightedSpeaker?: string;
  activeSpeakerId?: string;
  /** The latest speaker besides the person. */
  otherSpeakerId?: string;
  /** Another member who can be seen. */
  otherWithCamera?: string;
}

/** Who is in the main view; nobody means the person at this device. */
export function mainVideoMemid(facts: MainViewFacts): string | undefined {
  const { lockedMemid, spotlighted, spotlightedSpeaker, otherWithCamera } = facts;
  if (lockedMemid) return lockedMemid;
  if (spotlighted.length) return spotlighted.find((memid) => memid === spotlightedSpeaker) ?? spotlighted[0];
  /** Nobody needs to look at themselves while there are others to see. */
  return otherWithCamera ? (facts.otherSpeakerId ?? otherWithCamera) : facts.activeSpeakerId;
}

/** The next active speaker. Who speaks in the main view keeps it, however loud others are. */
export function nextSpeaker(speakers: readonly string[], current?: string, mainView?: string) {
  const stays = current !== undefined && current === mainView && speakers.includes(current);
  return stays ? current : (speakers[0] ?? current);
}
