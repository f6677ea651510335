/** Bidirectional controls. They would also change the direction of the text around a name. */
const DIRECTION_CONTROLS = /[\u202a-\u202e\u2066-\u2069]/g;
/** With a line break, a name could imitate a line of its own in a message or a list. */
const LINE_BREAK = /[\n\v\f\r\x85\u2028\u2029]/;
const VISIBLE = /[^\s\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\u2800\ufffc]/u;

/**
 * A name as it may be shown, on one line. It is empty if the name has no visible character. Joiners stay, because some emoji
 * and scripts need them.
 */
export function personName(written: string): string {
  const name = written
    .replace(DIRECTION_CONTROLS, '')
    .replace(/[\s\x85]+/g, (space) => (LINE_BREAK.test(space) ? ' ' : space));
  return VISIBLE.test(name) ? name : '';
}
