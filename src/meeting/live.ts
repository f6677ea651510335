import { type Signal, signal } from '@preact/signals';

const FIELDS = Symbol('fields');

/**
 * A class whose objects have these properties, each a signal of its own: a view or a computed value that reads
 * one follows just that one.
 */
export function live<T extends object>(initial: T): new () => T {
  class Live {
    [FIELDS]: Signal<unknown>[] = Object.values(initial).map((value) => signal(value));
  }
  Object.keys(initial).forEach((key, index) => {
    Object.defineProperty(Live.prototype, key, {
      get(this: Live) {
        return this[FIELDS][index]!.value;
      },
      set(this: Live, value: unknown) {
        this[FIELDS][index]!.value = value;
      },
    });
  });
  return Live as unknown as new () => T;
}
