import { type Signal, signal } from '@preact/signals';

/**
 * A class whose objects have the properties of a record that they keep in one signal: a view or a computed value
 * that reads any of them follows the object. What a record leaves out, or has as an empty text, is as `initial` has it.
 */
export function signalRecord<T extends object>(initial: T) {
  class Live {
    readonly record: Signal<Partial<T>>;

    constructor(record: Partial<T>) {
      this.record = signal(record);
    }
  }
  for (const key of Object.keys(initial) as (keyof T)[]) {
    Object.defineProperty(Live.prototype, key, {
      get(this: Live) {
        const value = this.record.value[key];
        return value === undefined || value === '' ? initial[key] : value;
      },
    });
  }
  return Live as new (
    record: Partial<T>,
  ) => Live & Readonly<T>;
}
