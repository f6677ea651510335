import { isRetryable, NO_CONNECTION } from '../api/failures';
import type { Outcome } from '../api/operation';
import { anySignal, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { failed } from '../core/result';
import type { Meeting } from './Meeting';

export const RETRY_DELAY_MS = 3000;
/** Requests without a response after this time are retried. */
export const REQUEST_TIMEOUT_MS = 5000;
/** The same for member lists, because a list of 1,000 members takes longer on a slow network. */
export const LIST_TIMEOUT_MS = 10_000;

/**
 * Waits for a random time that grows with the number of members, so that they don't all send a request at once after a
 * push message. Resolves to `false` if the user has left the room.
 */
export const randomDelay = ({ members, signal }: Meeting) =>
  clock.sleep(5 * (members.memberList.peek().length - 1) * Math.random(), signal);

/**
 * Retries a request for up to `ms` while there is no response or the service is busy. Resolves to `undefined` if
 * `abortSignal` is aborted.
 */
export async function withRetry<T>(
  abortSignal: AbortSignal,
  ms: number,
  request: () => Promise<Outcome<T>>,
): Promise<Outcome<T> | undefined> {
  const end = clock.elapsed() + ms;
  for (;;) {
    if (abortSignal.aborted) return undefined;
    const reply = await unlessAborted(abortSignal, request());
    if (!reply || reply.ok || !isRetryable(reply.error) || clock.elapsed() >= end) return reply;
    if (!(await clock.sleep(RETRY_DELAY_MS, abortSignal))) return undefined;
  }
}

/** Resolves like `response`, or to a network error after `ms`. */
export async function withTimeout<T>(
  ms: number,
  abortSignal: AbortSignal,
  response: Promise<Outcome<T>>,
): Promise<Outcome<T>> {
  const settled = new AbortController();
  const timeout = clock.sleep(ms, anySignal(abortSignal, settled.signal));
  const reply = await Promise.race([response, timeout]);
  settled.abort();
  return typeof reply === 'boolean' ? failed(NO_CONNECTION) : reply;
}
