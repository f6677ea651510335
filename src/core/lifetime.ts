import { effect, type ReadonlySignal, untracked } from '@preact/signals';

/** A signal that ends with any of the given ones. */
export function endsWith(...signals: (AbortSignal | undefined)[]): AbortSignal {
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

  constructor(private life?: AbortSignal) {
    life?.addEventListener('abort', () => this.end(), { once: true });
  }

  next(): AbortSignal {
    this.end();
    this.#current = new AbortController();
    if (this.life?.aborted) this.#current.abort();
    return this.#current.signal;
  }

  end() {
    this.#current?.abort();
  }
}

/**
 * Resolves like `coming`, or to `undefined` as soon as `life` ends. A value that comes after that is passed to `giveBack`,
 * so that a device doesn't stay open, for example.
 */
export function ifWanted<T>(
  life: AbortSignal,
  coming: Promise<T>,
  giveBack?: (value: T) => void,
): Promise<T | undefined> {
  return new Promise((done, failed) => {
    atEnd(life, () => done(undefined));
    coming.then((value) => (life.aborted ? giveBack?.(value) : done(value)), failed);
  });
}

/** Runs once when `life` ends, at once when it has ended already. */
export function atEnd(life: AbortSignal, run: () => void) {
  if (life.aborted) run();
  else life.addEventListener('abort', run, { once: true });
}

/**
 * Runs `begin` each time `holds` comes true, also when it is so from the start; the signal that it gets ends as soon
 * as that is over. Answers how to stop.
 */
export const whenever = (holds: ReadonlySignal<boolean>, begin: (meanwhile: AbortSignal) => void) =>
  effect(() => {
    if (!holds.value) return undefined;
    const meanwhile = new AbortController();
    untracked(() => begin(meanwhile.signal));
    return () => meanwhile.abort();
  });

/** A signal that ends as soon as `holds` is true, or with its owner. */
export function endsWhen(holds: ReadonlySignal<boolean>, life: AbortSignal): AbortSignal {
  const reached = new AbortController();
  const stop = whenever(holds, () => reached.abort());
  const end = endsWith(life, reached.signal);
  atEnd(end, stop);
  return end;
}
