import type { TimeSource } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';

const breathe = () => new Promise<void>((done) => setImmediate(done));

/** One time for the service and everybody's application: it passes as fast as they can follow. */
export class SimulatedTime extends TestTime {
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
export class DeviceTime implements TimeSource {
  readonly #timers = new Set<{ under?: unknown }>();
  /** While it sleeps: since when, and what has come. */
  #due?: { since: number; timers: (() => void)[]; events: (() => void)[] };
  #sleptAt = 0;
  #wokeAt = Number.NEGATIVE_INFINITY;
  /** For how long its clock has stood still. */
  #stood = 0;

  constructor(private readonly time: TimeSource) {}

  now = () => this.time.now();
  /** Stands still while the whole device sleeps, and not only what runs on it. */
  elapsed = () => this.time.elapsed() - this.#stood;
  sleep = (ms: number) => new Promise<void>((done) => void this.setTimer(done, ms));

  setTimer(run: () => void, ms: number) {
    const at = this.elapsed() + ms;
    const timer: { under?: unknown } = {};
    const wait = (left: number) => {
      timer.under = this.time.setTimer(() => (this.#due ? this.#due.timers.push(ring) : ring()), left);
    };
    const ring = () => {
      const left = at - this.elapsed();
      if (!this.#timers.has(timer)) return;
      if (left >= 1) return wait(left);
      this.#timers.delete(timer);
      run();
    };
    this.#timers.add(timer);
    wait(ms);
    return timer;
  }

  clearTimer(timer: unknown) {
    this.#timers.delete(timer as object);
    this.time.clearTimer((timer as { under?: unknown }).under);
  }

  /** Something reaches the device from outside. */
  take = (event: () => void) => void (this.#due ? this.#due.events.push(event) : event());

  get isAsleep() {
    return this.#due !== undefined;
  }

  /** Until when it was surely there for others. */
  get thereUntil() {
    const now = this.time.elapsed();
    return now - this.#wokeAt < SEEMING ? this.#sleptAt : now;
  }

  fallAsleep() {
    this.#sleptAt = this.thereUntil;
    this.#due = { since: this.time.elapsed(), timers: [], events: [] };
  }

  /** Each kind comes in its own order; which is first depends on what was frozen, and so does whether time went on. */
  wake(areTimersFirst: boolean, hasClockStood: boolean) {
    if (!this.#due) return;
    const { since, timers, events } = this.#due;
    this.#due = undefined;
    this.#wokeAt = this.time.elapsed();
    if (hasClockStood) this.#stood += this.#wokeAt - since;
    for (const run of areTimersFirst ? [...timers, ...events] : [...events, ...timers])
      this.time.setTimer(run, 0);
  }
}
