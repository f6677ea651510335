import { logger } from '../../core/log';
import { personName } from '../../core/personName';

/** Thrown for a value of the wrong type, or if a required field is absent. */
export class Unreadable extends Error {
  override name = 'Unreadable';
}

export type JsonObject = { [key: string]: unknown };

/**
 * Reads and writes one type of JSON value. A value of another type is an error, for example a number instead of a string.
 */
export interface Kind<T> {
  read(json: unknown): T;
  write(value: T): unknown;
  /** Returns the value of an absent field. */
  absent?(): T;
}

export type TypeOf<K> = K extends Kind<infer T> ? T : never;

type Fields = { [key: string]: Kind<unknown> };
type RecordOf<F extends Fields> = { [Key in keyof F]?: TypeOf<F[Key]> };

/** The written JSON object, in which absent fields may be null. */
type Written<T> = { [Key in keyof T]?: T[Key] | null };

export interface RecordKind<T> extends Kind<T> {
  write(value: T): Written<T>;
}

const plain = <T>(name: string, fits: (json: unknown) => boolean): Kind<T> => ({
  read(json) {
    if (fits(json)) return json as T;
    throw new Unreadable(`expected ${name}, got ${json === null ? 'null' : typeof json}`);
  },
  write: (value) => value,
});

export const isObject = (json: unknown): json is JsonObject =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

export const text = plain<string>('a string', (json) => typeof json === 'string');
/** The name of a person, a meeting or a group. */
export const name: Kind<string> = { ...text, read: (json) => personName(text.read(json)) };
export const integer = plain<number>('an integer', Number.isInteger);
export const number = plain<number>('a number', (json) => typeof json === 'number');
export const truth = plain<boolean>('a boolean', (json) => typeof json === 'boolean');
export const object = plain<JsonObject>('an object', isObject);
export const anything = plain<unknown>('anything', () => true);
/** An array whose elements are neither checked nor converted. */
export const anyList = plain<unknown[]>('an array', Array.isArray);

export const listOf = <T>(kind: Kind<T>): Kind<T[]> => ({
  read: (json) => anyList.read(json).map((item) => kind.read(item)),
  write: (items) => items.map((item) => kind.write(item)),
});

/** Like `listOf`, but skips invalid elements, so that one of them doesn't make the whole list invalid. */
export const readableOf = <T>(kind: Kind<T>): Kind<T[]> => ({
  ...listOf(kind),
  read: (json) =>
    anyList.read(json).flatMap((item, at) => {
      const read = readable(kind, item);
      if (read === undefined) logger('Records').warning(`skipped the invalid element ${at} of a list`);
      return read ?? [];
    }),
});

/** Assigns one type to several keys. Example: `all(text, 'id', 'theme')`. */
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
  const convert = (from: JsonObject, method: 'read' | 'write') => {
    const to: JsonObject = {};
    for (const [key, kind] of rows) {
      const value = from[key] ?? undefined;
      const converted = value === undefined ? kind.absent?.() : kind[method](value);
      if (converted !== undefined) to[key] = converted;
      else if (method === 'write' && writesNulls) to[key] = null;
    }
    return to;
  };
  return {
    read: (json) => convert(object.read(json), 'read') as RecordOf<F>,
    write: (record) => convert(record as JsonObject, 'write') as Written<RecordOf<F>>,
  };
}

/**
 * Defines a JSON object of the service. Every field may be absent or null, and unknown keys are ignored. Writing it keeps
 * the order of the fields and writes absent ones as null.
 */
export const record = <F extends Fields>(fields: F) => recordOf(fields, true);

/** Like `record`, but writing it leaves out absent fields. */
export const sparseRecord = <F extends Fields>(fields: F) => recordOf(fields, false);

/** Reads a value, or returns `undefined` if it is invalid. Used for stored data, which may have an older format. */
export function readable<T>(kind: Kind<T>, json: unknown): T | undefined {
  try {
    return kind.read(json);
  } catch (error) {
    if (error instanceof Unreadable) return undefined;
    throw error;
  }
}
