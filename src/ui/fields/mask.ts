import { meetingNumberIn } from '../../core/meetingNumber';

/** Input masks. Each 9 stands for a digit. The other characters are added automatically before the next digit. */
export const MASKS = {
  phone: '999 9999 999999999',
  meetingNumber: '9999-9999-999',
  meetingPassword: '9999999999',
};

/** Converts full-width digits to ASCII and removes the country code +86. */
export const withoutCountry = (typed: string) => typed.normalize('NFKC').replace(/^\D*\+\s*86/, '');

/** Returns the digits of a typed or pasted text, at most as many as the pattern has. */
export function digitsFor(pattern: string, typed: string): string {
  const text = withoutCountry(typed);
  return (pattern === MASKS.meetingNumber ? meetingNumberIn(text) : text)
    .replace(/\D/g, '')
    .slice(0, pattern.split('9').length - 1);
}

/** Formats digits by a pattern. */
export function masked(pattern: string, digits: string): string {
  let shown = '';
  let next = 0;
  for (const place of pattern) {
    if (next === digits.length) break;
    shown += place === '9' ? digits[next++] : place;
  }
  return shown;
}

/** Formats a phone number in groups of digits. Shortens one that is longer than `longest`. */
export function formatPhone(tel: string, longest = 12): string {
  const shown = tel.length > longest ? `${tel.slice(0, 9)}...` : tel;
  let nextSpace = tel.startsWith('1') ? 3 : 4;
  let grouped = '';
  [...shown].forEach((character, at) => {
    if (at === nextSpace && character !== '.') {
      grouped += ' ';
      nextSpace += 4;
    }
    grouped += character;
  });
  return grouped;
}
