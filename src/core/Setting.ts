import { signal } from '@preact/signals';
import { logger } from './log';

/** A store for settings, such as the browser's `localStorage`. */
export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
type Stored = string | boolean | number | string[];

/** Converts a value to its stored form and back. `read` returns `undefined` for an invalid one. */
interface Codec<T> {
  write(value: T): Stored;
  read(stored: unknown): T | undefined;
}

const hasTypeOf = (value: unknown, example: Stored) =>
  Array.isArray(example)
    ? Array.isArray(value) && value.every((entry) => typeof entry === 'string')
    : typeof value === typeof example;

/** Stores the value unchanged. `example` is any value of the same type. */
export const plain = <T extends Stored | undefined>(example: Stored): Codec<T> => ({
  write: (value) => value as Stored,
  read: (stored) => (hasTypeOf(stored, example) ? (stored as T) : undefined),
});

/** Stores a boolean as one of two strings. */
export const booleanAs = (no: string, yes: string): Codec<boolean> => ({
  write: (value) => (value ? yes : no),
  read: (stored) => (stored === yes ? true : stored === no ? false : undefined),
});

/**
 * A stored setting that can be used like a signal. If the stored value is invalid, the setting has its default value, and the
 * stored one stays until a new value is set.
 */
export class Setting<T> {
  #signal;
  #store?: KeyValueStore;

  constructor(
    readonly key: string,
    private codec: Codec<T>,
    private defaultValue: T,
  ) {
    this.#signal = signal(defaultValue);
  }

  get value(): T {
    return this.#signal.value;
  }

  set value(value: T) {
    this.save(value);
  }

  /** Calls `listener` at once and after each change. */
  subscribe(listener: (value: T) => void) {
    return this.#signal.subscribe(listener);
  }

  /** Returns whether the value was stored. */
  save(value: T): boolean {
    if (!this.#store) return false;
    this.#signal.value = value;
    try {
      if (value === undefined) this.#store.removeItem(this.key);
      else this.#store.setItem(this.key, JSON.stringify(this.codec.write(value)));
      return true;
    } catch (error) {
      logger('UserDefault').error(`${this.key} could not be stored: ${(error as Error).name}`);
      return false;
    }
  }

  open(store: KeyValueStore) {
    this.#store = store;
    this.#signal.value = this.#read(store) ?? this.defaultValue;
  }

  clear() {
    this.save(undefined as T);
    this.#signal.value = this.defaultValue;
  }

  #read(store: KeyValueStore): T | undefined {
    const text = store.getItem(this.key);
    if (text === null) return undefined;
    try {
      const value = this.codec.read(JSON.parse(text));
      if (value !== undefined) return value;
    } catch {}
    logger('UserDefault').warning(`ignoring the invalid value of ${this.key}`);
    return undefined;
  }
}
