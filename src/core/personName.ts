/** They turn the direction of whatever follows: of the text around a name, too. */
const TURNING = /[\u202a-\u202e\u2066-\u2069]/g;
const SEEN = /[^\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** A name as others may see it; empty when there is nothing to see. Joiners stay: families and some scripts need them. */
export function personName(written: string): string {
  const name = written.replace(TURNING, '');
  return SEEN.test(name) ? name : '';
}
