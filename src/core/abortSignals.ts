import { effect, type ReadonlySignal, untracked } from '@preact/signals';

/** Returns a signal that is aborted as soon as one of the given signals is. */
export function anySignal(...signals: (AbortSignal | undefined)[]): AbortSignal {
  const controller = new AbortController();
  const abort = () => controller.abort();
  for (const signal of signals) {
    if (signal?.aborted) abort();
    else signal?.addEventListener('abort', abort, { once: true, signal: controller.signal });
  }
  return controller.signal;
}

/**
 * Cancels the previous attempt when the next one starts. Example: a search that is sent again after each key press.
 * `next` returns the signal of a new attempt. It is aborted when the next attempt starts, or when `abortSignal` is.
 */
export class Attempts {
  #current?: AbortController;

  constructor(private abortSignal?: AbortSignal) {
    abortSignal?.addEventListener('abort', () => this.end(), { once: true });
  }

  next(): AbortSignal {
    this.end();
    this.#current = new AbortController();
    if (this.abortSignal?.aborted) this.#current.abort();
    return this.#current.signal;
  }

  end() {
    this.#current?.abort();
  }
}

/**
 * Resolves like `promise`, or to `undefined` as soon as `abortSignal` is aborted. A value that arrives later is
 * passed to `discard`, which can stop a camera, for example.
 */
export function unlessAborted<T>(
  abortSignal: AbortSignal,
  promise: Promise<T>,
  discard?: (value: T) => void,
): Promise<T | undefined> {
  return new Promise((resolve, reject) => {
    const stopWaiting = () => resolve(undefined);
    onAbort(abortSignal, stopWaiting);
    promise
      .then((value) => (abortSignal.aborted ? discard?.(value) : resolve(value)), reject)
      // a long-lived signal would otherwise keep every value in memory
      .finally(() => abortSignal.removeEventListener('abort', stopWaiting));
  });
}

/** Calls `run` once when `abortSignal` is aborted, or at once if it already is. */
export function onAbort(abortSignal: AbortSignal, run: () => void) {
  if (abortSignal.aborted) run();
  else abortSignal.addEventListener('abort', run, { once: true });
}

/**
 * Calls `run` each time `condition` becomes true, and at once if it already is. The signal that `run` gets is aborted
 * when `condition` becomes false. Returns a function that stops this.
 */
export const whileTrue = (condition: ReadonlySignal<boolean>, run: (abortSignal: AbortSignal) => void) =>
  effect(() => {
    if (!condition.value) return undefined;
    const controller = new AbortController();
    untracked(() => run(controller.signal));
    return () => controller.abort();
  });

/** Returns a signal that is aborted as soon as `condition` is true, or `abortSignal` is aborted. */
export function abortWhen(condition: ReadonlySignal<boolean>, abortSignal: AbortSignal): AbortSignal {
  const controller = new AbortController();
  const stop = whileTrue(condition, () => controller.abort());
  const either = anySignal(abortSignal, controller.signal);
  onAbort(either, stop);
  return either;
}
