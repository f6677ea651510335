import { clock } from '../../core/clock';
import { session } from '../../core/session';

const PAUSE_MS = 3000;
let lastClosedAt = Number.NEGATIVE_INFINITY;

/** Notes that a call was declined, or that the next one has replaced it. */
export const noteUnansweredCall = () => {
  lastClosedAt = clock.elapsed();
};

/**
 * Whether a call is ignored because the user is in a meeting and has just declined another one. Otherwise calls in quick
 * succession would keep them from muting or leaving.
 */
export const shouldIgnoreCall = () =>
  session.meetingToken !== '' && clock.elapsed() - lastClosedAt < PAUSE_MS;
