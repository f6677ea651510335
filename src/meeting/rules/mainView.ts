export interface MainViewFacts {
  /** The member to whom the person has locked the main view. */
  lockedMemid?: string;
  /** Spotlighted members, the first one first. */
  spotlighted: readonly string[];
  /** The latest speaker of those who were spotlighted when they spoke. */
  spotlightedSpeaker?: string;
  activeSpeakerId?: string;
  /** Another member who can be seen. */
  otherWithCamera?: string;
}

/** Who is in the main view; nobody means the person at this device. */
export function mainVideoMemid(facts: MainViewFacts): string | undefined {
  const { lockedMemid, spotlighted, spotlightedSpeaker, activeSpeakerId, otherWithCamera } = facts;
  if (lockedMemid) return lockedMemid;
  if (spotlighted.length === 0) return activeSpeakerId ?? otherWithCamera;
  return spotlighted.find((memid) => memid === spotlightedSpeaker) ?? spotlighted[0];
}

/** The next active speaker. Who speaks in the main view keeps it, however loud others are. */
export function nextSpeaker(speakers: readonly string[], current?: string, mainView?: string) {
  const stays = current !== undefined && current === mainView && speakers.includes(current);
  return stays ? current : (speakers[0] ?? current);
}
