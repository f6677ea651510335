/**
 * Input masks: each 9 of a pattern takes a digit, every other character is written by itself once a digit follows
 * it. Owners keep the digits alone.
 */
export const MASKS = {
  phone: '999 9999 99999999',
  meetingNumber: '9999-9999-999',
  meetingPassword: '9999999999',
};

/** What was typed or pasted with plain digits, also for full-width ones, and without a country's +86. */
export const withoutCountry = (typed: string) => typed.normalize('NFKC').replace(/^\D*\+\s*86/, '');

/** The digits that a pattern takes from what was typed or pasted. */
export function digitsFor(pattern: string, typed: string): string {
  return withoutCountry(typed)
    .replace(/\D/g, '')
    .slice(0, pattern.split('9').length - 1);
}

/** How the digits are shown. */
export function masked(pattern: string, digits: string): string {
  let shown = '';
  let next = 0;
  for (const place of pattern) {
    if (next === digits.length) break;
    shown += place === '9' ? digits[next++] : place;
  }
  return shown;
}

/** A phone number in groups for reading; a long one is cut. */
export function formatPhone(tel: string, longest = 12): string {
  const shown = tel.length > longest ? `${tel.slice(0, 9)}...` : tel;
  let blankAt = tel.startsWith('1') ? 3 : 4;
  let grouped = '';
  [...shown].forEach((character, at) => {
    if (at === blankAt && character !== '.') {
      grouped += ' ';
      blankAt += 4;
    }
    grouped += character;
  });
  return grouped;
}
