import * as v from 'valibot';

/** The kinds of field that the SFU's records are made of. Nothing is converted between numbers and texts. */

/** Ends up in SDP, where a second line would be a second statement. */
export const text = v.pipe(v.string(), v.regex(/^[^\r\n]*$/));
export const integer = v.pipe(v.number(), v.integer());
export const anyMap = v.record(v.string(), v.unknown());

/** A field that may be absent or null: both read as no value. */
export const optional = <Schema extends v.GenericSchema>(schema: Schema) =>
  v.optional(
    v.pipe(
      v.nullable(schema),
      v.transform((value) => value ?? undefined),
    ),
  );
