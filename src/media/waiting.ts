import { effect } from '@preact/signals';
import { clock } from '../core/clock';
import { endsWith } from '../core/lifetime';
import { isNetworkAvailable } from '../core/network';

/** Whoever is not back in the media room by then has lost it. */
export const LONGEST_ABSENCE = 120_000;

/** Waits until `find`, which reads signals, finds something. Answers nothing after `ms` or when `life` ends. */
export async function until<T>(find: () => T, ms: number, life: AbortSignal): Promise<T | undefined> {
  const met = new AbortController();
  let found: T | undefined;
  const stop = effect(() => {
    found = find();
    if (found) met.abort();
  });
  await clock.sleep(ms, endsWith(life, met.signal));
  stop();
  return met.signal.aborted && !life.aborted ? found : undefined;
}

/** Waits for the next try, no longer than until the device tells that its network is back. */
export function nextTry(ms: number, life: AbortSignal) {
  let wasAway = false;
  const isBack = () => {
    const isAway = !isNetworkAvailable.value;
    wasAway ||= isAway;
    return wasAway && !isAway;
  };
  return until(isBack, ms, life);
}
