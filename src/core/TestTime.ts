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
    await settle();
    for (;;) {
      const due = [...this.#timers].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at)[0];
      if (!due) break;
      this.#passed = due.at;
      this.#timers.delete(due);
      due.run();
      await settle();
    }
    this.#passed = end;
  }
}

/** Lets everything run that waits for no timer. */
async function settle() {
  for (let turn = 0; turn < 100; turn++) await Promise.resolve();
}
