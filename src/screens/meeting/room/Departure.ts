import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { Attempts, atEnd } from '../../../core/lifetime';

const NOTICE = 50;
/** All have the same time: not all ask for their next room at once. */
const MOST_LATE = 5;

/** A move to another room: announced as soon as there is a reason, it happens in time if that still holds. */
export class Departure {
  readonly #at = signal<number>();
  readonly #timer: Attempts;
  /** Seconds until then; nothing while no move is announced. */
  readonly left = computed(() =>
    this.#at.value === undefined ? undefined : Math.max(0, this.#at.value - this.second.value),
  );

  constructor(
    private readonly second: ReadonlySignal<number>,
    /** Another one announces the move anew. */
    reason: ReadonlySignal<string | boolean | undefined>,
    private readonly leave: () => void,
    life: AbortSignal,
  ) {
    this.#timer = new Attempts(life);
    const stop = effect(() => (reason.value ? this.#announce() : this.stop()));
    atEnd(life, stop);
  }

  #announce() {
    this.#at.value = this.second.peek() + NOTICE;
    const leavesAfter = NOTICE + 1 + MOST_LATE * Math.random();
    clock.after(leavesAfter * 1000, this.leave, this.#timer.next());
  }

  stop() {
    this.#timer.end();
    this.#at.value = undefined;
  }
}
