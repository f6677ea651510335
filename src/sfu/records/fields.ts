import * as v from 'valibot';

/** The schemas of the fields in the SFU's JSON. Numbers and strings are not converted. */

/** A string without line breaks, because it is written into SDP, where a new line would be another attribute. */
export const text = v.pipe(v.string(), v.regex(/^[^\r\n]*$/));
export const integer = v.pipe(v.number(), v.integer());
export const anyMap = v.record(v.string(), v.unknown());

/** A field that may be missing or `null`. Both are read as `undefined`. */
export const optional = <Schema extends v.GenericSchema>(schema: Schema) =>
  v.optional(
    v.pipe(
      v.nullable(schema),
      v.transform((value) => value ?? undefined),
    ),
  );
