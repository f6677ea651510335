import { signal } from '@preact/signals';
import { clock } from './clock';
import { userDefault } from './UserDefault';

/** The service shows saved data at the latest after this time. Until then, it may return the previous data. */
export const MAX_READ_DELAY_MS = 30_000;

/**
 * What the user has saved on this device in the last 30 seconds. Apply it to everything that is loaded from the service,
 * otherwise a saved name would change back for a moment, for example.
 */
export class RecentlySaved<T> {
  readonly #entries = signal<readonly { value: T; time: number }[]>([]);

  constructor() {
    userDefault.userid.subscribe(() => {
      this.#entries.value = [];
    });
  }

  get #recent() {
    return this.#entries.value.filter(({ time }) => clock.elapsed() - time < MAX_READ_DELAY_MS);
  }

  /** In the order in which they were saved. */
  get values(): T[] {
    return this.#recent.map(({ value }) => value);
  }

  add(value: T) {
    this.#entries.value = [...this.#recent, { value, time: clock.elapsed() }];
  }
}
