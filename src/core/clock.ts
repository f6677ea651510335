/** Where time comes from. Tests put their own in place, see `TestTime`. */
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
let isPatient = true;

/** The one clock: whoever waits or asks for the time does it here. */
export const clock = {
  /** Milliseconds since 1970, as the device believes. */
  now: () => time.now(),
  /** Milliseconds on a clock that nobody can set. */
  elapsed: () => time.elapsed(),

  /** Runs once after `ms`, unless `abortSignal` ends first. Answers a function that calls it off. */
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

  /** Runs every `ms` until `abortSignal` ends or the answered function is called. */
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

  /** Answers true after `ms`, or false as soon as `abortSignal` ends. */
  sleep(ms: number, abortSignal?: AbortSignal): Promise<boolean> {
    return new Promise((done) => {
      if (abortSignal?.aborted) return done(false);
      const overtaken = () => done(false);
      abortSignal?.addEventListener('abort', overtaken, { once: true });
      clock.after(
        ms,
        () => {
          abortSignal?.removeEventListener('abort', overtaken);
          done(true);
        },
        abortSignal,
      );
    });
  },

  /** How long to wait for the sake of people alone: `ms`, or nothing once `hurry` was called. */
  pause: (ms: number) => (isPatient ? ms : 0),
  /** From now on nobody is waited for: tests would only lose time. */
  hurry() {
    isPatient = false;
  },

  /** Puts another source of time in place; without an argument the system's own. */
  use(source: TimeSource = system) {
    time = source;
  },
};
