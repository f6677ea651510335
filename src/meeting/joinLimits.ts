import { RECONNECT_TIMEOUT_MS } from '../media/waitFor';
import type { JoinError } from './joinErrors';

/*
 * Whom to believe, and for how long. Whoever is in a meeting stays in it until it is sure that they are out: a list may
 * be old or lack them, a service that is busy knows better in a moment, and one that is silent has said nothing.
 */

/** So many answers in a row have to say that somebody is not here but there. */
export const CONFIRMATIONS = {
  over: 1,
  removed: 1,
  inside: 2,
  waiting: 2,
  mainMeeting: 2,
  group: 2,
  missing: 3,
};

/** How long to retry a join, in milliseconds, by the obstacle. The client doesn't retry after any other obstacle. */
export type RetryLimits = { readonly [By in JoinError['cause']]?: number };
export const JOIN_RETRY_LIMITS_MS: Record<'first' | 'other' | 'last', RetryLimits> = {
  /** Into a meeting: they are still at its page, and can press again. */
  first: { silence: 15_000 },
  /** Into another of its rooms: they can return. */
  other: { silence: 30_000, SFU: 10_000 },
  /** Where there is no other. */
  last: {
    silence: 2 * RECONNECT_TIMEOUT_MS,
    SFU: 2 * RECONNECT_TIMEOUT_MS,
    busy: RECONNECT_TIMEOUT_MS,
    /** They were let in and are no member any more: a late word of their leaving may have done that. */
    missing: 10_000,
  },
};

/** So long somebody goes where the service has them although it has just refused them there. */
export const MAX_REJOIN_LOOP_MS = 30_000;
