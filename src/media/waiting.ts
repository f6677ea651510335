import { effect } from '@preact/signals';
import { clock } from '../core/clock';
import { endsWith } from '../core/lifetime';

/** Waits until `condition`, which reads signals, holds. Answers false after `ms` or when `life` ends. */
export async function until(condition: () => boolean, ms: number, life: AbortSignal): Promise<boolean> {
  const met = new AbortController();
  const stop = effect(() => {
    if (condition()) met.abort();
  });
  await clock.sleep(ms, endsWith(life, met.signal));
  stop();
  return met.signal.aborted;
}

/** Makes a queue: what is given to it runs one after the other, in order. */
export function queue() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(work: () => Promise<T>): Promise<T> => {
    const result = last.then(work);
    last = result.catch(() => {});
    return result;
  };
}
