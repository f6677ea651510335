import { logger } from '../../core/log';
import { personName } from '../../core/personName';

/** Thrown for a value of the wrong type, or if a required field is absent. */
export class InvalidValueError extends Error {
  override name = 'Unreadable';
}

export type JsonObject = { [key: string]: unknown };

/**
 * Reads and writes one type of JSON value. A value of another type is an error, for example a number instead of a
 * string.
 */
export interface Schema<T> {
  read(json: unknown): T;
  write(value: T): unknown;
  /** Returns the value of an absent field. */
  absent?(): T;
}

export type TypeOf<K> = K extends Schema<infer T> ? T : never;

type Fields = { [key: string]: Schema<unknown> };
type RecordOf<F extends Fields> = { [Key in keyof F]?: TypeOf<F[Key]> };

/** The written JSON object, in which absent fields may be null. */
type Written<T> = { [Key in keyof T]?: T[Key] | null };

export interface RecordSchema<T> extends Schema<T> {
  write(value: T): Written<T>;
}

const primitive = <T>(name: string, fits: (json: unknown) => boolean): Schema<T> => ({
  read(json) {
    if (fits(json)) return json as T;
    throw new InvalidValueError(`expected ${name}, got ${json === null ? 'null' : typeof json}`);
  },
  write: (value) => value,
});

export const isObject = (json: unknown): json is JsonObject =>
  typeof json === 'object' && json !== null && !Array.isArray(json);

export const string = primitive<string>('a string', (json) => typeof json === 'string');
/** The name of a person, a meeting or a group. */
export const displayName: Schema<string> = { ...string, read: (json) => personName(string.read(json)) };
export const integer = primitive<number>('an integer', Number.isInteger);
export const number = primitive<number>('a number', (json) => typeof json === 'number');
export const boolean = primitive<boolean>('a boolean', (json) => typeof json === 'boolean');
export const object = primitive<JsonObject>('an object', isObject);
export const anyValue = primitive<unknown>('anything', () => true);
/** An array whose elements are neither checked nor converted. */
export const anyArray = primitive<unknown[]>('an array', Array.isArray);

/**
 * An array without its invalid elements, so that one of them doesn't hide the others. If all are invalid, the array is
 * invalid, because it would look empty.
 */
export const listOf = <T>(schema: Schema<T>): Schema<T[]> => ({
  read(json) {
    const items = anyArray.read(json);
    const read = items.map((item) => tryRead(schema, item));
    const valid = read.filter((item) => item !== undefined);
    const invalidCount = items.length - valid.length;
    if (invalidCount && !valid.length) throw new InvalidValueError('no element of a list is valid');
    if (invalidCount) logger('Records').warning(`skipped ${invalidCount} invalid elements of a list`);
    return valid;
  },
  write: (items) => items.map((item) => schema.write(item)),
});

/** Assigns one type to several keys. Example: `fieldsOf(string, 'id', 'theme')`. */
export const fieldsOf = <T, Key extends string>(schema: Schema<T>, ...keys: Key[]) =>
  Object.fromEntries(keys.map((key) => [key, schema])) as { [K in Key]: Schema<T> };

export const withDefault = <T>(schema: Schema<T>, value: T): Schema<T> => ({
  ...schema,
  absent: () => value,
});

export const required = <T>(schema: Schema<T>): Schema<T> => ({
  ...schema,
  absent() {
    throw new InvalidValueError('a required field is absent');
  },
});

function recordOf<F extends Fields>(fields: F, writesNulls: boolean): RecordSchema<RecordOf<F>> {
  const rows = Object.entries(fields);
  const convert = (from: JsonObject, method: 'read' | 'write') => {
    const to: JsonObject = {};
    for (const [key, schema] of rows) {
      const value = from[key] ?? undefined;
      const converted = value === undefined ? schema.absent?.() : schema[method](value);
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
 * Defines a JSON object of the service. Every field may be absent or null, and unknown keys are ignored. Writing it
 * keeps the order of the fields and writes absent ones as null.
 */
export const record = <F extends Fields>(fields: F) => recordOf(fields, true);

/** Like `record`, but writing it leaves out absent fields. */
export const sparseRecord = <F extends Fields>(fields: F) => recordOf(fields, false);

/** Reads a value, or returns `undefined` if it is invalid. */
export function tryRead<T>(schema: Schema<T>, json: unknown): T | undefined {
  try {
    return schema.read(json);
  } catch (error) {
    if (error instanceof InvalidValueError) return undefined;
    throw error;
  }
}
