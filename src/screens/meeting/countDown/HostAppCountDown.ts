import { signal } from '@preact/signals';
import { isObject } from '../../../api/records/record';
import { clock } from '../../../core/clock';
import type { CountDownState } from './SpeakingCountDown';

/**
 * The count-down of the host app's own meeting screen. The host app sends its state, and the overtime is counted here.
 */
export class HostAppCountDown {
  readonly state = signal<CountDownState>({ seconds: 0, isOver: false, isPaused: false });

  constructor(given: unknown, abortSignal: AbortSignal) {
    this.initCountDown(given);
    clock.every(1000, () => this.#countOvertime(), abortSignal);
  }

  /**
   * `state` is "0" while it runs and "1" while it is paused. Once the time is up, these are "2" and "3". Any other state
   * counts as "0".
   */
  initCountDown = (given: unknown) => {
    if (!isObject(given) || !('state' in given)) return;
    const state = ['1', '2', '3'].indexOf(String(given.state)) + 1;
    const overtime = Number.parseInt(String(given.timeOutCount), 10);
    this.state.value = {
      isOver: state > 1,
      isPaused: state % 2 === 1,
      seconds: Number.isNaN(overtime) ? this.state.value.seconds : overtime,
    };
  };

  #countOvertime() {
    const { isOver, isPaused, seconds } = this.state.value;
    if (isOver && !isPaused) this.state.value = { ...this.state.value, seconds: seconds + 1 };
  }
}
