import { isRetryable, NO_CONNECTION } from '../api/failures';
import type { Outcome } from '../api/operation';
import { anySignal, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { failed } from '../core/result';
import type { Meeting } from './Meeting';

/** How long until the service is asked again. */
export const RETRY_DELAY_MS = 3000;
/** An answer that takes longer has got lost. */
export const REQUEST_TIMEOUT_MS = 5000;
/** That of a thousand members takes its time on a slow line. */
export const LIST_TIMEOUT_MS = 10_000;

/** What everybody has just heard they don't ask about at one time: the more are here, the longer it may take. */
export const randomDelay = ({ members, signal }: Meeting) =>
  clock.sleep(5 * (members.memberList.peek().length - 1) * Math.random(), signal);

/**
 * Asks again, for up to `ms`, as long as there is no answer: who is in a meeting stays there while the network is away.
 * Answers nothing when `abortSignal` ends.
 */
export async function withRetry<T>(
  abortSignal: AbortSignal,
  ms: number,
  ask: () => Promise<Outcome<T>>,
): Promise<Outcome<T> | undefined> {
  const end = clock.elapsed() + ms;
  for (;;) {
    if (abortSignal.aborted) return undefined;
    const reply = await unlessAborted(abortSignal, ask());
    if (!reply || reply.ok || !isRetryable(reply.error) || clock.elapsed() >= end) return reply;
    if (!(await clock.sleep(RETRY_DELAY_MS, abortSignal))) return undefined;
  }
}

/** Waits no longer than `ms` for an answer: the next try may get one. */
export async function withTimeout<T>(
  ms: number,
  abortSignal: AbortSignal,
  answer: Promise<Outcome<T>>,
): Promise<Outcome<T>> {
  const answered = new AbortController();
  const isTooLate = clock.sleep(ms, anySignal(abortSignal, answered.signal));
  const reply = await Promise.race([answer, isTooLate]);
  answered.abort();
  return typeof reply === 'boolean' ? failed(NO_CONNECTION) : reply;
}
