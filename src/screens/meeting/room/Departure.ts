import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { clock } from '../../../core/clock';
import { Attempts } from '../../../core/lifetime';

const NOTICE = 50;

/** A move to another room that is announced, and happens when its time has come unless it is stopped. */
export class Departure {
  readonly #at = signal<number>();
  readonly #timer: Attempts;
  /** Seconds until then; nothing while no move is announced. */
  readonly left = computed(() =>
    this.#at.value === undefined ? undefined : Math.max(0, this.#at.value - this.second.value),
  );

  constructor(
    private readonly second: ReadonlySignal<number>,
    private readonly leave: () => void,
    life: AbortSignal,
  ) {
    this.#timer = new Attempts(life);
  }

  announce() {
    this.#at.value = this.second.peek() + NOTICE;
    clock.after((NOTICE + 1) * 1000, this.leave, this.#timer.next());
  }

  stop() {
    this.#timer.end();
    this.#at.value = undefined;
  }
}
