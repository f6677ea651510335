import { effect, type ReadonlySignal, untracked } from '@preact/signals';

/** A signal that ends with any of the given ones. */
export function anySignal(...signals: (AbortSignal | undefined)[]): AbortSignal {
  const controller = new AbortController();
  const end = () => controller.abort();
  for (const signal of signals) {
    if (signal?.aborted) end();
    else signal?.addEventListener('abort', end, { once: true, signal: controller.signal });
  }
  return controller.signal;
}

/**
 * Attempts at one thing, of which only the latest counts:
 * each gets a signal that ends as soon as the next begins, or with their owner.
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
 * Resolves like `coming`, or to `undefined` as soon as `abortSignal` ends. A value that comes after that is passed to `discard`,
 * so that a device doesn't stay open, for example.
 */
export function unlessAborted<T>(
  abortSignal: AbortSignal,
  coming: Promise<T>,
  discard?: (value: T) => void,
): Promise<T | undefined> {
  return new Promise((done, failed) => {
    const giveUp = () => done(undefined);
    onAbort(abortSignal, giveUp);
    coming
      .then((value) => (abortSignal.aborted ? discard?.(value) : done(value)), failed)
      // a long-lived signal would otherwise keep every value in memory
      .finally(() => abortSignal.removeEventListener('abort', giveUp));
  });
}

/** Runs once when `abortSignal` ends, at once when it has ended already. */
export function onAbort(abortSignal: AbortSignal, run: () => void) {
  if (abortSignal.aborted) run();
  else abortSignal.addEventListener('abort', run, { once: true });
}

/**
 * Runs `begin` each time `condition` comes true, also when it is so from the start; the signal that it gets ends as soon
 * as that is over. Answers how to stop.
 */
export const whileTrue = (condition: ReadonlySignal<boolean>, begin: (meanwhile: AbortSignal) => void) =>
  effect(() => {
    if (!condition.value) return undefined;
    const meanwhile = new AbortController();
    untracked(() => begin(meanwhile.signal));
    return () => meanwhile.abort();
  });

/** A signal that ends as soon as `condition` is true, or with its owner. */
export function abortWhen(condition: ReadonlySignal<boolean>, abortSignal: AbortSignal): AbortSignal {
  const reached = new AbortController();
  const stop = whileTrue(condition, () => reached.abort());
  const end = anySignal(abortSignal, reached.signal);
  onAbort(end, stop);
  return end;
}
