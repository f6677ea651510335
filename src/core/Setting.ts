import { signal } from '@preact/signals';
import { logger } from './log';

/** Where settings are kept; the browser's `localStorage` is one. */
export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
export type Stored = string | boolean | number | string[];

const sameKind = (value: unknown, kind: Stored) =>
  Array.isArray(kind)
    ? Array.isArray(value) && value.every((entry) => typeof entry === 'string')
    : typeof value === typeof kind;

/**
 * One key of the settings store: a signal that remembers. Reads come from memory; what is stored but
 * unreadable reads as absent and stays as it is until something new is written.
 */
export class Setting<T extends Stored | undefined> {
  #signal;
  #store?: KeyValueStore;

  constructor(
    readonly key: string,
    /** Any value of the kind that the key holds. */
    private kind: Stored,
    private absent: T,
  ) {
    this.#signal = signal(absent);
  }

  get value(): T {
    return this.#signal.value;
  }

  set value(value: T) {
    this.save(value);
  }

  /** Calls `listener` now and after every change. */
  subscribe(listener: (value: T) => void) {
    return this.#signal.subscribe(listener);
  }

  /** Answers whether the value was stored. */
  save(value: T): boolean {
    if (!this.#store) return false;
    this.#signal.value = value;
    try {
      if (value === undefined) this.#store.removeItem(this.key);
      else this.#store.setItem(this.key, JSON.stringify(value));
      return true;
    } catch (error) {
      logger('UserDefault').error(`${this.key} could not be stored: ${(error as Error).name}`);
      return false;
    }
  }

  open(store: KeyValueStore) {
    this.#store = store;
    this.#signal.value = this.#read(store) ?? this.absent;
  }

  clear() {
    this.save(undefined as T);
    this.#signal.value = this.absent;
  }

  #read(store: KeyValueStore): T | undefined {
    const text = store.getItem(this.key);
    if (text === null) return undefined;
    try {
      const value = JSON.parse(text);
      if (sameKind(value, this.kind)) return value;
    } catch {}
    logger('UserDefault').warning(`${this.key} holds something unreadable`);
    return undefined;
  }
}
