import { effect } from '@preact/signals';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { isNetworkAvailable } from '../core/network';

/** The engine stops trying to reconnect after this time. */
export const RECONNECT_TIMEOUT_MS = 120_000;

/**
 * Waits until `read` returns a truthy value, and returns it. `read` runs again when a signal changes that it has read.
 * Returns `undefined` after `ms`, or when `abortSignal` is aborted.
 */
export async function waitFor<T>(
  read: () => T,
  ms: number,
  abortSignal: AbortSignal,
): Promise<T | undefined> {
  const finished = new AbortController();
  let value: T | undefined;
  const stop = effect(() => {
    value = read();
    if (value) finished.abort();
  });
  await clock.sleep(ms, anySignal(abortSignal, finished.signal));
  stop();
  /** Removes the listener from `abortSignal`. */
  finished.abort();
  return value && !abortSignal.aborted ? value : undefined;
}

/** Waits before the next attempt: for `ms`, or until the device reports that its network is back. */
export function waitForRetry(ms: number, abortSignal: AbortSignal) {
  let wasOffline = false;
  const isBackOnline = () => {
    const isOffline = !isNetworkAvailable.value;
    wasOffline ||= isOffline;
    return wasOffline && !isOffline;
  };
  return waitFor(isBackOnline, ms, abortSignal);
}
