/** Where the entry into a meeting stands. */
export type Stage = Connecting | { name: 'waitingRoom' } | { name: 'inMeeting' } | Over;

/** On the way into a meeting, into one of its groups, or from there back to the main meeting. */
export type Connecting = { name: 'connecting'; to: 'meeting' | 'mainMeeting' } | ConnectingToGroup;
type ConnectingToGroup = { name: 'connecting'; to: 'group'; groupName: string };

export interface Over {
  name: 'over';
  /** The person left or was sent away, the meeting has ended, or it could not be entered. */
  why: 'left' | 'ended' | 'failed';
  /** What to tell. */
  message: string;
  /** Its time was up, and nobody here has seen the warning. */
  timedOut: boolean;
}
