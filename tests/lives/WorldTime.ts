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

/** What broke while a device slept may seem to hold for so long. */
const SEEMING = 25_000;

/** The same time on one device. While that sleeps nothing runs there: what was due comes all at once when it wakes. */
export class OwnTime implements TimeSource {
  readonly #timers = new Set<unknown>();
  /** What has come since it fell asleep. */
  #due?: { timers: (() => void)[]; events: (() => void)[] };
  #sleptAt = 0;
  #wokeAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly time: TimeSource) {}

  now = () => this.time.now();
  elapsed = () => this.time.elapsed();
  sleep = (ms: number) => new Promise<void>((done) => void this.setTimer(done, ms));

  setTimer(run: () => void, ms: number) {
    const ring = () => this.#timers.delete(timer) && run();
    const timer = this.time.setTimer(() => (this.#due ? this.#due.timers.push(ring) : ring()), ms);
    this.#timers.add(timer);
    return timer;
  }

  clearTimer(timer: unknown) {
    this.#timers.delete(timer);
    this.time.clearTimer(timer);
  }

  /** Something reaches the device from outside. */
  take = (event: () => void) => void (this.#due ? this.#due.events.push(event) : event());

  get isAsleep() {
    return this.#due !== undefined;
  }

  /** Until when it was surely there for others. */
  get thereUntil() {
    return this.elapsed() - this.#wokeAt < SEEMING ? this.#sleptAt : this.elapsed();
  }

  fallAsleep() {
    this.#sleptAt = this.thereUntil;
    this.#due = { timers: [], events: [] };
  }

  /** Each kind comes in its own order; which is first depends on what was frozen. */
  wake(areTimersFirst = false) {
    if (!this.#due) return;
    const { timers, events } = this.#due;
    this.#due = undefined;
    this.#wokeAt = this.elapsed();
    for (const run of areTimersFirst ? [...timers, ...events] : [...events, ...timers])
      this.time.setTimer(run, 0);
  }
}
