/** Where the user is, from the point of view of one room. */
export type Stage =
  | { name: 'connecting'; goal: Goal }
  | { name: 'waitingRoom' }
  | { name: 'inMeeting' }
  /** The user is moving to another room. Until they are there, this one still receives push messages. */
  | { name: 'leaving'; goal: Goal }
  | Over;

/** The room that the user is joining. */
export type Goal = { to: 'meeting' | 'mainMeeting' } | { to: 'group'; groupName: string };

export interface Over {
  name: 'over';
  /** The user left or was removed, the meeting has ended, or it could not be joined. */
  why: 'left' | 'ended' | 'failed';
  /** The notice to show. */
  message: string;
  /** The meeting ended because its time was up, and the user has not read the warning. */
  timedOut: boolean;
}
