import type { TimeSource } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';

const nextTurn = () => new Promise<void>((done) => setImmediate(done));

/** The virtual time of the service and all devices. It runs as fast as they can work. */
export class SimulatedTime extends TestTime {
  #pendingCount = 0;

  /** Stops the time until the service has finished this work. */
  async during<T>(work: () => Promise<T>): Promise<T> {
    this.#pendingCount++;
    try {
      return await work();
    } finally {
      this.#pendingCount--;
    }
  }

  sleep = (ms: number) => new Promise<void>((done) => void this.setTimer(done, ms));

  protected override async settle() {
    do await nextTurn();
    while (this.#pendingCount);
    await nextTurn();
  }
}

/** How long the client may take to notice that its connections broke while the device slept. */
const DETECTION_MS = 25_000;

/** The time of one device. Timers and events that are due while it sleeps run when it wakes. */
export class DeviceTime implements TimeSource {
  readonly #timers = new Set<{ handle?: unknown }>();
  /** What has become due since the device fell asleep. */
  #due?: { since: number; timers: (() => void)[]; events: (() => void)[] };
  #sleptAt = 0;
  #wokeAt = Number.NEGATIVE_INFINITY;
  /** For how long the clock of the device has been stopped in total. */
  #stoppedMs = 0;

  constructor(private readonly time: TimeSource) {}

  now = () => this.time.now();
  /** The monotonic clock. On some devices it stops while they sleep. */
  elapsed = () => this.time.elapsed() - this.#stoppedMs;
  sleep = (ms: number) => new Promise<void>((done) => void this.setTimer(done, ms));

  setTimer(run: () => void, ms: number) {
    const at = this.elapsed() + ms;
    const timer: { handle?: unknown } = {};
    const wait = (left: number) => {
      timer.handle = this.time.setTimer(
        () => (this.#due ? this.#due.timers.push(runIfDue) : runIfDue()),
        left,
      );
    };
    const runIfDue = () => {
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
    this.time.clearTimer((timer as { handle?: unknown }).handle);
  }

  /** Runs the handler of an event from outside, or keeps it until the device wakes. */
  take = (event: () => void) => void (this.#due ? this.#due.events.push(event) : event());

  get isAsleep() {
    return this.#due !== undefined;
  }

  /** The last time at which the device was certainly connected. */
  get lastConnectedAt() {
    const now = this.time.elapsed();
    return now - this.#wokeAt < DETECTION_MS ? this.#sleptAt : now;
  }

  /** Returns the duration of the last sleep if the device woke less than `ms` ago, and otherwise 0. */
  recentSleepMs(ms: number) {
    return this.time.elapsed() - this.#wokeAt < ms ? this.#wokeAt - this.#sleptAt : 0;
  }

  fallAsleep() {
    this.#sleptAt = this.lastConnectedAt;
    this.#due = { since: this.time.elapsed(), timers: [], events: [] };
  }

  /** Runs what has become due. The order of timers and events depends on how the device slept. */
  wake(areTimersFirst: boolean, hasClockStopped: boolean) {
    if (!this.#due) return;
    const { since, timers, events } = this.#due;
    this.#due = undefined;
    this.#wokeAt = this.time.elapsed();
    if (hasClockStopped) this.#stoppedMs += this.#wokeAt - since;
    for (const run of areTimersFirst ? [...timers, ...events] : [...events, ...timers])
      this.time.setTimer(run, 0);
  }
}
