/** The source of the time. Tests replace it with `TestTime`. */
export interface TimeSource {
  now(): number;
  elapsed(): number;
  setTimer(run: () => void, ms: number): unknown;
  clearTimer(timer: unknown): void;
}

const system: TimeSource = {
  now: () => Date.now(),
  elapsed: () => performance.now(),
  setTimer: (run, ms) => setTimeout(run, ms),
  clearTimer: (timer) => clearTimeout(timer as number),
};

let time = system;
let hasPauses = true;

/** All modules get the time and set timers here, so that tests can control them. */
export const clock = {
  /** Milliseconds since 1970. The user may change the device's clock. */
  now: () => time.now(),
  /** Milliseconds on a clock that only moves forward. */
  elapsed: () => time.elapsed(),

  /** Calls `run` once after `ms`. Aborting `abortSignal` or calling the returned function cancels that. */
  after(ms: number, run: () => void, abortSignal?: AbortSignal): () => void {
    if (abortSignal?.aborted) return () => {};
    const source = time;
    const cancel = () => {
      source.clearTimer(timer);
      abortSignal?.removeEventListener('abort', cancel);
    };
    const timer = source.setTimer(() => {
      abortSignal?.removeEventListener('abort', cancel);
      run();
    }, ms);
    abortSignal?.addEventListener('abort', cancel);
    return cancel;
  },

  /** Calls `run` every `ms` until `abortSignal` is aborted or the returned function is called. */
  every(ms: number, run: () => void, abortSignal?: AbortSignal): () => void {
    let cancel = () => {};
    const next = () => {
      cancel = clock.after(
        ms,
        () => {
          next();
          run();
        },
        abortSignal,
      );
    };
    next();
    return () => cancel();
  },

  /** Resolves to `true` after `ms`, or to `false` as soon as `abortSignal` is aborted. */
  sleep(ms: number, abortSignal?: AbortSignal): Promise<boolean> {
    return new Promise((resolve) => {
      if (abortSignal?.aborted) return resolve(false);
      const cancel = () => resolve(false);
      abortSignal?.addEventListener('abort', cancel, { once: true });
      clock.after(
        ms,
        () => {
          abortSignal?.removeEventListener('abort', cancel);
          resolve(true);
        },
        abortSignal,
      );
    });
  },

  /** For delays that only give the user time to read. Returns `ms`, or 0 after `hurry` was called. */
  pause: (ms: number) => (hasPauses ? ms : 0),
  /** Removes the delays of `pause`, for tests. */
  hurry() {
    hasPauses = false;
  },

  /** Replaces the source of the time. Without an argument, it is the system's clock again. */
  use(source: TimeSource = system) {
    time = source;
  },
};
