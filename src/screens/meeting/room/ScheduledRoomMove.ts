import { computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { Attempts, onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';

const NOTICE_SECONDS = 50;
/** All have the same time: not all ask for their next room at once. */
const MAX_DELAY_SECONDS = 5;

/** A move to another room: announced as soon as there is a reason, it happens in time if that still holds. */
export class ScheduledRoomMove {
  readonly #at = signal<number>();
  readonly #timer: Attempts;
  /** Seconds until then; nothing while no move is announced. */
  readonly secondsLeft = computed(() =>
    this.#at.value === undefined ? undefined : Math.max(0, this.#at.value - this.second.value),
  );

  constructor(
    private readonly second: ReadonlySignal<number>,
    /** Another one announces the move anew. */
    reason: ReadonlySignal<string | boolean | undefined>,
    private readonly move: () => void,
    abortSignal: AbortSignal,
  ) {
    this.#timer = new Attempts(abortSignal);
    const stop = effect(() => (reason.value ? this.#announce() : this.stop()));
    onAbort(abortSignal, stop);
  }

  #announce() {
    this.#at.value = this.second.peek() + NOTICE_SECONDS;
    const leavesAfter = NOTICE_SECONDS + 1 + MAX_DELAY_SECONDS * Math.random();
    clock.after(leavesAfter * 1000, this.move, this.#timer.next());
  }

  stop() {
    this.#timer.end();
    this.#at.value = undefined;
  }
}
