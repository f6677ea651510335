import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { countDownOnBadge } from '../../../core/durations';
import { userDefault } from '../../../core/UserDefault';

/** How long it goes on counting after the time ran out. */
const LONGEST_OVERTIME = 3600;

export interface CountDownState {
  /** That are left, or have passed since the time was up. */
  seconds: number;
  isOver: boolean;
  isPaused: boolean;
}

interface Run {
  length: number;
  /** Also after the time is up. */
  countsOn: boolean;
  /** Both on the clock of the room. */
  startedAt: number;
  pausedAt?: number;
}

/** Where a count-down of `length` seconds stands after `passed` ones; nothing when it is over. */
function countDownAt(passed: number, length: number, countsOn: boolean) {
  if (passed < length) return { seconds: length - passed, isOver: false };
  const overtime = passed - length;
  return countsOn && overtime <= LONGEST_OVERTIME ? { seconds: overtime, isOver: true } : undefined;
}

/** The time for which somebody may speak. */
export class SpeakingCountDown {
  readonly #run = signal<Run>();
  readonly state = computed((): CountDownState | undefined => {
    const run = this.#run.value;
    if (!run) return undefined;
    const passed = (run.pausedAt ?? this.second.value) - run.startedAt;
    const at = countDownAt(passed, run.length, run.countsOn);
    return at && { ...at, isPaused: run.pausedAt !== undefined };
  });
  /** Also while it is paused. */
  readonly isRunning = computed(() => this.state.value !== undefined);
  readonly text = computed(() => countDownOnBadge(this.state.value?.seconds ?? 0));

  constructor(
    /** Counts the seconds of the room. */
    private readonly second: ReadonlySignal<number>,
  ) {}

  /** For as long as the person has chosen last. */
  start() {
    const length = Math.floor(Number(userDefault.speakCountDownTime.value));
    const countsOn = userDefault.speakTimeoutSet.value;
    if (length > 0) this.#run.value = { length, countsOn, startedAt: this.second.value };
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
