import { signal } from '@preact/signals';

/**
 * A class whose objects have the properties of a record that they keep in one signal: a view or a computed value
 * that reads any of them follows the object.
 */
export function live<T extends object>(initial: T) {
  class Live {
    readonly record = signal(initial);
  }
  for (const key of Object.keys(initial) as (keyof T)[]) {
    Object.defineProperty(Live.prototype, key, {
      get(this: Live) {
        return this.record.value[key];
      },
    });
  }
  return Live as new () => Live & Readonly<T>;
}
