import * as v from 'valibot';
import { personName } from '../src/core/personName';

/** What a table of fields gives. */
export type InputOf<Fields extends v.ObjectEntries> = v.InferOutput<v.ObjectSchema<Fields, undefined>>;

export const text = v.string();
export const optionalText = v.nullish(v.string(), '');
/** What somebody is called. */
const legible = v.pipe(text, v.transform(personName), v.trim(), v.maxLength(64));
export const name = v.pipe(legible, v.minLength(1));
export const optionalName = v.pipe(optionalText, legible);
export const whole = v.pipe(v.number(), v.integer());
/** A whole number as a query has it. */
export const count = v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number));
/** The account that pays; "-1" is none. */
export const account = v.pipe(
  optionalText,
  v.transform((id) => id || '-1'),
);
/** 1 or 0; truth values are taken too. */
export const flag = v.pipe(v.union([v.literal(0), v.literal(1), v.boolean()]), v.transform(Number));

/** The conditions of a `filter` parameter, {"and":[{...},{...}]}, as one record. */
export const filter = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({ and: v.array(v.record(v.string(), v.union([v.string(), v.number()]))) }),
  v.transform(({ and }) => Object.assign({}, ...and) as Record<string, string | number | undefined>),
);

/** A record of the application's own, as an input: what it cannot read is refused. */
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
