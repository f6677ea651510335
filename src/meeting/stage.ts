/** Where somebody is, as one room of the meeting knows it. */
export type Stage =
  | { name: 'connecting'; goal: Goal }
  | { name: 'waitingRoom' }
  | { name: 'inMeeting' }
  /** On the way to another room. Until they are there, this one is still heard. */
  | { name: 'leaving'; goal: Goal }
  | Over;

/** Where somebody is on the way to. */
export type Goal = { to: 'meeting' | 'mainMeeting' } | { to: 'group'; groupName: string };

export interface Over {
  name: 'over';
  /** The person left or was sent away, the meeting has ended, or it could not be entered. */
  why: 'left' | 'ended' | 'failed';
  /** What to tell. */
  message: string;
  /** Its time was up, and nobody here has seen the warning. */
  timedOut: boolean;
}
