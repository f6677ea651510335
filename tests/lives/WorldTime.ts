import type { TimeSource } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';

const breathe = () => new Promise<void>((done) => setImmediate(done));

/** One time for the service and everybody's application: it passes as fast as they can follow. */
export class WorldTime extends TestTime {
  #working = 0;

  /** Time stands still until the service has done this. */
  async during<T>(work: () => Promise<T>): Promise<T> {
    this.#working++;
    try {
      return await work();
    } finally {
      this.#working--;
    }
  }

  sleep = (ms: number) => new Promise<void>((done) => void this.setTimer(done, ms));

  protected override async settle() {
    do await breathe();
    while (this.#working);
    await breathe();
  }
}

/** The same time for one application, which tells how much of it still waits. */
export class OwnTime implements TimeSource {
  readonly #timers = new Set<unknown>();

  constructor(private readonly time: TimeSource) {}

  now = () => this.time.now();
  elapsed = () => this.time.elapsed();

  get waiting() {
    return this.#timers.size;
  }

  setTimer(run: () => void, ms: number) {
    const timer = this.time.setTimer(() => {
      this.#timers.delete(timer);
      run();
    }, ms);
    this.#timers.add(timer);
    return timer;
  }

  clearTimer(timer: unknown) {
    this.#timers.delete(timer);
    this.time.clearTimer(timer);
  }
}
