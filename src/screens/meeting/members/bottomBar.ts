interface Facts {
  isHost: boolean;
  /** Whether the user is host or co-host. */
  isLeading: boolean;
  isMainMeeting: boolean;
  /** Whether the host is in this room. */
  isHostHere: boolean;
  showsHands: boolean;
}

/** Returns which actions for all members are offered below the list. */
export function bottomBar({ isHost, isLeading, isMainMeeting, isHostHere, showsHands }: Facts) {
  if (showsHands) return 'hands';
  if (!isHost && !isMainMeeting && !isHostHere) return 'inviteHost';
  return isLeading ? 'mute' : undefined;
}
