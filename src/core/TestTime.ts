import { clock, type TimeSource } from './clock';

/** Time that stands still until a test advances it. */
export class TestTime implements TimeSource {
  #passed = 0;
  #timers = new Set<{ at: number; run: () => void }>();

  constructor(private start = Date.parse('2026-03-05T01:00:00Z')) {
    clock.use(this);
  }

  now = () => this.start + this.#passed;
  elapsed = () => this.#passed;

  setTimer(run: () => void, ms: number) {
    const timer = { at: this.#passed + Math.max(0, ms), run };
    this.#timers.add(timer);
    return timer;
  }

  clearTimer(timer: unknown) {
    this.#timers.delete(timer as { at: number; run: () => void });
  }

  /** How many timers are running: none once everything has ended. */
  get waiting() {
    return this.#timers.size;
  }

  /** Lets `ms` pass: runs what is due in its order, and what that started and is due as well. */
  async advance(ms: number) {
    const end = this.#passed + ms;
    await this.settle();
    for (;;) {
      const due = this.#earliest();
      if (!due || due.at > end) break;
      this.#passed = due.at;
      this.#timers.delete(due);
      due.run();
      await this.settle();
    }
    this.#passed = end;
  }

  /** Of those that are due at one time, the one that was set first. */
  #earliest() {
    let earliest: { at: number; run: () => void } | undefined;
    for (const timer of this.#timers) if (!earliest || timer.at < earliest.at) earliest = timer;
    return earliest;
  }

  /** Lets everything run that waits for no timer. */
  protected async settle() {
    for (let turn = 0; turn < 100; turn++) await Promise.resolve();
  }
}
