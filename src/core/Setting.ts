import { signal } from '@preact/signals';
import { logger } from './log';

/** Where settings are kept; the browser's `localStorage` is one. */
export type KeyValueStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
type Stored = string | boolean | number | string[];

/** How a value is stored; what can't be read is none. */
interface Form<T> {
  write(value: T): Stored;
  read(stored: unknown): T | undefined;
}

const sameKind = (value: unknown, kind: Stored) =>
  Array.isArray(kind)
    ? Array.isArray(value) && value.every((entry) => typeof entry === 'string')
    : typeof value === typeof kind;

/** Stored as it is; `kind` is any value of the kind that the key holds. */
export const plain = <T extends Stored | undefined>(kind: Stored): Form<T> => ({
  write: (value) => value as Stored,
  read: (stored) => (sameKind(stored, kind) ? (stored as T) : undefined),
});

/** A truth value that is stored as one of two texts. */
export const written = (no: string, yes: string): Form<boolean> => ({
  write: (value) => (value ? yes : no),
  read: (stored) => (stored === yes ? true : stored === no ? false : undefined),
});

/**
 * One key of the settings store: a signal that remembers. Reads come from memory; what is stored but
 * unreadable reads as absent and stays as it is until something new is written.
 */
export class Setting<T> {
  #signal;
  #store?: KeyValueStore;

  constructor(
    readonly key: string,
    private form: Form<T>,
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
      else this.#store.setItem(this.key, JSON.stringify(this.form.write(value)));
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
      const value = this.form.read(JSON.parse(text));
      if (value !== undefined) return value;
    } catch {}
    logger('UserDefault').warning(`${this.key} holds something unreadable`);
    return undefined;
  }
}
