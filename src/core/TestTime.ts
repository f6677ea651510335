import { clock, type TimeSource } from './clock';

/** A clock for tests. Its time only changes when the test calls `advance`. */
export class TestTime implements TimeSource {
  #elapsed = 0;
  #timers = new Set<{ at: number; run: () => void }>();

  constructor(private start = Date.parse('2026-03-05T01:00:00Z')) {
    clock.use(this);
  }

  now = () => this.start + this.#elapsed;
  elapsed = () => this.#elapsed;

  setTimer(run: () => void, ms: number) {
    const timer = { at: this.#elapsed + Math.max(0, ms), run };
    this.#timers.add(timer);
    return timer;
  }

  clearTimer(timer: unknown) {
    this.#timers.delete(timer as { at: number; run: () => void });
  }

  /** The number of running timers. */
  get waiting() {
    return this.#timers.size;
  }

  /** Advances the time, and runs all timers that are due by then, also those that other timers start. */
  async advance(ms: number) {
    const end = this.#elapsed + ms;
    await this.settle();
    for (;;) {
      const due = this.#earliest();
      if (!due || due.at > end) break;
      this.#elapsed = due.at;
      this.#timers.delete(due);
      due.run();
      await this.settle();
    }
    this.#elapsed = end;
  }

  /** Returns the next timer. Of several timers with the same time, it is the one that was set first. */
  #earliest() {
    let earliest: { at: number; run: () => void } | undefined;
    for (const timer of this.#timers) if (!earliest || timer.at < earliest.at) earliest = timer;
    return earliest;
  }

  /** Runs the promise callbacks that are waiting. */
  protected async settle() {
    for (let turn = 0; turn < 100; turn++) await Promise.resolve();
  }
}
