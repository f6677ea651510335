import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { Attempts, onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';

const NOTICE_SECONDS = 50;
/** A random delay up to this time, so that not all members of a group send their request at once. */
const MAX_DELAY_SECONDS = 5;

/** Announces a move to another room and moves the user after 50 s, unless the reason has gone by then. */
export class ScheduledRoomMove {
  readonly #moveAt = signal<number>();
  readonly #timer: Attempts;
  /** The seconds until the move, or `undefined` if none is announced. */
  readonly secondsLeft = computed(() =>
    this.#moveAt.value === undefined ? undefined : Math.max(0, this.#moveAt.value - this.second.value),
  );

  constructor(
    private readonly second: ReadonlySignal<number>,
    /** A change restarts the countdown. Without a reason, there is no move. */
    reason: ReadonlySignal<string | boolean | undefined>,
    private readonly move: () => void,
    abortSignal: AbortSignal,
  ) {
    this.#timer = new Attempts(abortSignal);
    const stop = effect(() => (reason.value ? this.#announce() : this.stop()));
    onAbort(abortSignal, stop);
  }

  #announce() {
    this.#moveAt.value = this.second.peek() + NOTICE_SECONDS;
    const moveDelaySeconds = NOTICE_SECONDS + 1 + MAX_DELAY_SECONDS * Math.random();
    clock.after(moveDelaySeconds * 1000, this.move, this.#timer.next());
  }

  stop() {
    this.#timer.end();
    this.#moveAt.value = undefined;
  }
}
