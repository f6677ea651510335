import { effect } from '@preact/signals';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { isNetworkAvailable } from '../core/network';

/** Whoever is not back in the media room by then has lost it. */
export const RECONNECT_TIMEOUT_MS = 120_000;

/** Waits until `find`, which reads signals, finds something. Answers nothing after `ms` or when `abortSignal` ends. */
export async function waitFor<T>(
  find: () => T,
  ms: number,
  abortSignal: AbortSignal,
): Promise<T | undefined> {
  const met = new AbortController();
  let found: T | undefined;
  const stop = effect(() => {
    found = find();
    if (found) met.abort();
  });
  await clock.sleep(ms, anySignal(abortSignal, met.signal));
  stop();
  return met.signal.aborted && !abortSignal.aborted ? found : undefined;
}

/** Waits for the next try, no longer than until the device tells that its network is back. */
export function waitForRetry(ms: number, abortSignal: AbortSignal) {
  let wasAway = false;
  const isBack = () => {
    const isAway = !isNetworkAvailable.value;
    wasAway ||= isAway;
    return wasAway && !isAway;
  };
  return waitFor(isBack, ms, abortSignal);
}
