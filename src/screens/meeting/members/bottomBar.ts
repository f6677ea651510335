interface Facts {
  isHost: boolean;
  /** Host or presenter. */
  isLeading: boolean;
  isMainMeeting: boolean;
  /** In this room. */
  isHostHere: boolean;
  showsHands: boolean;
}

/** What can be done below the list with everybody at once. */
export function bottomBar({ isHost, isLeading, isMainMeeting, isHostHere, showsHands }: Facts) {
  if (showsHands) return 'hands';
  if (!isHost && !isMainMeeting && !isHostHere) return 'inviteHost';
  return isLeading ? 'mute' : undefined;
}
