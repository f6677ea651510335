import { LONGEST_ABSENCE } from '../media/waiting';

/*
 * Whom to believe, and for how long. Whoever is in a meeting stays in it until it is sure that they are out: a list may
 * be old or lack them, a service that is busy knows better in a moment, and one that is silent has said nothing.
 */

/** So many answers in a row have to say that somebody is not here but there. */
export const PROOFS = { over: 1, removed: 1, inside: 2, waiting: 2, mainMeeting: 2, group: 2, missing: 3 };

/** For so many milliseconds somebody tries to come in against this. */
export const PATIENCE = {
  /** Into a meeting: they are still at its page, and can press again. */
  first: { silence: 15_000, SFU: 0, service: 0, missing: 0 },
  /** Into another of its rooms: they can return. */
  other: { silence: 30_000, SFU: 10_000, service: 0, missing: 0 },
  /** Where there is no other. */
  last: {
    silence: 2 * LONGEST_ABSENCE,
    SFU: 2 * LONGEST_ABSENCE,
    service: LONGEST_ABSENCE,
    /** They were let in and are no member any more: a late word of their leaving may have done that. */
    missing: 10_000,
  },
};
export type Patience = (typeof PATIENCE)['first'];

/** So long somebody goes where the service has them although it has just refused them there. */
export const LONGEST_CIRCLE = 30_000;
