import { type Signal, signal } from '@preact/signals';

/**
 * Creates a class whose objects have a record's fields as properties. The record is one signal, so a view that reads a
 * property is rendered again when any of them changes. `defaults` has the values of missing fields and empty strings.
 */
export function signalRecord<T extends object>(defaults: T) {
  class SignalRecord {
    readonly record: Signal<Partial<T>>;

    constructor(record: Partial<T>) {
      this.record = signal(record);
    }
  }
  for (const key of Object.keys(defaults) as (keyof T)[]) {
    Object.defineProperty(SignalRecord.prototype, key, {
      get(this: SignalRecord) {
        const value = this.record.value[key];
        return value === undefined || value === '' ? defaults[key] : value;
      },
    });
  }
  return SignalRecord as new (
    record: Partial<T>,
  ) => SignalRecord & Readonly<T>;
}
