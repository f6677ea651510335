import { expect, test } from 'vitest';
import { digitsFor, formatPhone, MASKS, masked } from './mask';

test.each<[keyof typeof MASKS, typed: string, shown: string]>([
  ['phone', '138', '138'],
  ['phone', '1381', '138 1'],
  ['phone', '138 1234 5678', '138 1234 5678'],
  ['phone', '１３a8-1', '138 1'],
  ['phone', '+86 138-0000-0001', '138 0000 0001'],
  ['phone', '（＋８６）13800000001', '138 0000 0001'],
  ['meetingNumber', '12345678901234', '1234-5678-901'],
  ['meetingPassword', '12345678901', '1234567890'],
])('the %s mask formats %s', (mask, typed, shown) => {
  expect(masked(MASKS[mask], digitsFor(MASKS[mask], typed))).toBe(shown);
});

test.each([
  ['13812345678', '138 1234 5678'],
  ['01012345678', '0101 2345 678'],
  ['13812345678901', '138 1234 56...'],
  ['', ''],
])('formatPhone(%s) is %s', (tel, formatted) => expect(formatPhone(tel)).toBe(formatted));
