import { logger } from '../../core/log';
import { personName } from '../../core/personName';

/** A value of the service that has another type than agreed, or lacks what must be there. */
export class Unreadable extends Error {
  override name = 'Unreadable';
}

export type JsonObject = { [key: string]: unknown };

/** One type of value on the wire. Nothing is converted: a number where text belongs is unreadable. */
export interface Kind<T> {
  read(json: unknown): T;
  write(value: T): unknown;
  /** What an absent field reads and is written as. */
  absent?(): T;
}

export type TypeOf<K> = K extends Kind<infer T> ? T : never;

type Fields = { [key: string]: Kind<unknown> };
type RecordOf<F extends Fields> = { [Key in keyof F]?: TypeOf<F[Key]> };

/** A record as it is written: what was absent may be null. */
type Written<T> = { [Key in keyof T]?: T[Key] | null };

export interface RecordKind<T> extends Kind<T> {
  write(value: T): Written<T>;
}

const plain = <T>(name: string, fits: (json: unknown) => boolean): Kind<T> => ({
  read(json) {
    if (fits(json)) return json as T;
    throw new Unreadable(`${json === null ? 'null' : typeof json} where ${name} belongs`);
  },
  write: (value) => value,
});

export const isObject = (json: unknown): json is JsonObject =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

export const text = plain<string>('text', (json) => typeof json === 'string');
/** The name of a person, a meeting or a group. */
export const name: Kind<string> = { ...text, read: (json) => personName(text.read(json)) };
export const integer = plain<number>('an integer', Number.isInteger);
export const number = plain<number>('a number', (json) => typeof json === 'number');
export const truth = plain<boolean>('a truth value', (json) => typeof json === 'boolean');
export const object = plain<JsonObject>('an object', isObject);
export const anything = plain<unknown>('anything', () => true);
/** A list that is carried through unchanged. */
export const anyList = plain<unknown[]>('a list', Array.isArray);

export const listOf = <T>(kind: Kind<T>): Kind<T[]> => ({
  read: (json) => anyList.read(json).map((item) => kind.read(item)),
  write: (items) => items.map((item) => kind.write(item)),
});

/** The same without what can't be read: one bad item must not cost the others. */
export const readableOf = <T>(kind: Kind<T>): Kind<T[]> => ({
  ...listOf(kind),
  read: (json) =>
    anyList.read(json).flatMap((item, at) => {
      const read = readable(kind, item);
      if (read === undefined) logger('Records').warning(`item ${at} can't be read and was skipped`);
      return read ?? [];
    }),
});

/** The same kind for several keys. */
export const all = <T, Key extends string>(kind: Kind<T>, ...keys: Key[]) =>
  Object.fromEntries(keys.map((key) => [key, kind])) as { [K in Key]: Kind<T> };

export const orElse = <T>(kind: Kind<T>, value: T): Kind<T> => ({ ...kind, absent: () => value });

export const required = <T>(kind: Kind<T>): Kind<T> => ({
  ...kind,
  absent() {
    throw new Unreadable('a required field is absent');
  },
});

function recordOf<F extends Fields>(fields: F, writesNulls: boolean): RecordKind<RecordOf<F>> {
  const rows = Object.entries(fields);
  const convert = (from: JsonObject, way: 'read' | 'write') => {
    const to: JsonObject = {};
    for (const [key, kind] of rows) {
      const value = from[key] ?? undefined;
      const converted = value === undefined ? kind.absent?.() : kind[way](value);
      if (converted !== undefined) to[key] = converted;
      else if (way === 'write' && writesNulls) to[key] = null;
    }
    return to;
  };
  return {
    read: (json) => convert(object.read(json), 'read') as RecordOf<F>,
    write: (record) => convert(record as JsonObject, 'write') as Written<RecordOf<F>>,
  };
}

/**
 * A record of the service: every field may be absent, a JSON null means the same, other keys are ignored.
 * Written in the order of its fields, absent ones as null.
 */
export const record = <F extends Fields>(fields: F) => recordOf(fields, true);

/** The same, with absent fields left out when it is written. */
export const sparseRecord = <F extends Fields>(fields: F) => recordOf(fields, false);

/** Reads what may be unreadable, such as something that was stored long ago. */
export function readable<T>(kind: Kind<T>, json: unknown): T | undefined {
  try {
    return kind.read(json);
  } catch (error) {
    if (error instanceof Unreadable) return undefined;
    throw error;
  }
}
