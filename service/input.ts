import * as v from 'valibot';
import { personName } from '../src/core/personName';

/** The type of the input that a table of fields describes. */
export type InputOf<Fields extends v.ObjectEntries> = v.InferOutput<v.ObjectSchema<Fields, undefined>>;

export const text = v.string();
export const optionalText = v.nullish(v.string(), '');
/** The name of a user or member, without characters that can't be read. */
const legible = v.pipe(text, v.transform(personName), v.trim(), v.maxLength(64));
export const name = v.pipe(legible, v.minLength(1));
export const optionalName = v.pipe(optionalText, legible);
export const integer = v.pipe(v.number(), v.integer());
/** A non-negative integer in a query string. */
export const count = v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number));
/** The id of the account that pays for the meeting. "-1" is none. */
export const account = v.pipe(
  optionalText,
  v.transform((id) => id || '-1'),
);
export const flag = v.picklist([0, 1]);

/** A `filter` parameter such as {"and":[{...},{...}]}, converted to one object with all conditions. */
export const filter = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ and: v.array(v.record(v.string(), v.union([v.string(), v.number()]))) }),
  v.transform(({ and }) => Object.assign({}, ...and) as Record<string, string | number | undefined>),
);

/** An input that is read with a record type of the client. Invalid records are rejected. */
export const recordOf = <T>(kind: { read(json: unknown): T }) =>
  v.pipe(
    v.unknown(),
    v.rawTransform<unknown, T>(({ dataset, addIssue, NEVER }) => {
      try {
        return kind.read(dataset.value ?? {});
      } catch (error) {
        addIssue({ message: String(error) });
        return NEVER;
      }
    }),
  );
