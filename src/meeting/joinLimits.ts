import { RECONNECT_TIMEOUT_MS } from '../media/waitFor';
import type { JoinError } from './joinErrors';

/*
 * How much evidence it takes to take the user out of a room, and how long the client tries to bring them back. A list
 * may be some seconds old or incomplete, a busy service responds later, and no response says nothing about the
 * membership.
 */

/** How many responses in a row have to say the same about the user's membership before the client acts on it. */
export const NEEDED_CONFIRMATIONS = {
  over: 1,
  removed: 1,
  inside: 2,
  waiting: 2,
  mainMeeting: 2,
  group: 2,
  missing: 3,
};

/** How long to retry a join, in milliseconds, by the cause of the failure. After any other cause there is no retry. */
export type RetryLimits = { readonly [Cause in JoinError['cause']]?: number };

/** Joining the only room that is left. */
const LAST_ROOM_LIMITS = {
  silence: RECONNECT_TIMEOUT_MS,
  SFU: 2 * RECONNECT_TIMEOUT_MS,
  busy: RECONNECT_TIMEOUT_MS,
  /** The user has joined, but the service doesn't list them. Perhaps it received an earlier "leave" late. */
  missing: 10_000,
};
export const JOIN_RETRY_LIMITS_MS = {
  /** Joining a meeting while the user is in none. This is short, because they can press the button again. */
  first: { silence: 15_000 },
  /** Joining another room of the meeting. The user can return to the previous one. */
  other: { silence: 30_000, SFU: 10_000 },
  last: LAST_ROOM_LIMITS,
  /**
   * Joining the room where the service lists the user, after all joins have failed. If the service lists the user there
   * and still rejects the join, it gets time to correct its list or its decision.
   */
  listed: { ...LAST_ROOM_LIMITS, rule: 30_000, missing: 30_000 },
} satisfies Record<string, RetryLimits>;
