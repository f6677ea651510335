import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { countDownOnBadge } from '../../../core/durations';
import { userDefault } from '../../../core/UserDefault';

const MAX_OVERTIME_SECONDS = 3600;

export interface CountDownState {
  /** The remaining seconds, or the overtime if `isOver`. */
  seconds: number;
  isOver: boolean;
  isPaused: boolean;
}

interface Run {
  length: number;
  /** Whether it counts the overtime after the time is up. */
  countsOvertime: boolean;
  /** In seconds since the room was opened, like `pausedAt`. */
  startedAt: number;
  pausedAt?: number;
}

/** The state of a count-down of `length` seconds after `passed` seconds, or `undefined` when it has ended. */
function countDownAt(passed: number, length: number, countsOvertime: boolean) {
  if (passed < length) return { seconds: length - passed, isOver: false };
  const overtime = passed - length;
  return countsOvertime && overtime <= MAX_OVERTIME_SECONDS ? { seconds: overtime, isOver: true } : undefined;
}

/** Shows a speaker the remaining time. */
export class SpeakingCountDown {
  readonly #run = signal<Run>();
  readonly state = computed((): CountDownState | undefined => {
    const run = this.#run.value;
    if (!run) return undefined;
    const passed = (run.pausedAt ?? this.second.value) - run.startedAt;
    const at = countDownAt(passed, run.length, run.countsOvertime);
    return at && { ...at, isPaused: run.pausedAt !== undefined };
  });
  /** Whether there is a count-down, also a paused one. */
  readonly isRunning = computed(() => this.state.value !== undefined);
  readonly text = computed(() => countDownOnBadge(this.state.value?.seconds ?? 0));

  constructor(
    /** Seconds since the room was opened. */
    private readonly second: ReadonlySignal<number>,
  ) {}

  /** Starts with the duration that the user has chosen last. */
  start() {
    const length = Math.floor(Number(userDefault.speakCountDownTime.value));
    const countsOvertime = userDefault.speakTimeoutSet.value;
    if (length > 0) this.#run.value = { length, countsOvertime, startedAt: this.second.value };
  }

  pause() {
    const run = this.#run.value;
    if (run && run.pausedAt === undefined) this.#run.value = { ...run, pausedAt: this.second.value };
  }

  resume() {
    const run = this.#run.value;
    if (run?.pausedAt === undefined) return;
    const startedAt = run.startedAt + this.second.value - run.pausedAt;
    this.#run.value = { ...run, startedAt, pausedAt: undefined };
  }

  finish() {
    this.#run.value = undefined;
  }
}
