import { expect, test } from 'vitest';
import { confirmInputErrorStr, isValidPassword, PASSWORD_RULE } from './passwordRule';

test.each([
  ['abc123!x', true],
  ['abcdefgh_1', true],
  ['密码abcd12', true],
  ['abcdefg123456789', false],
  ['abc123!', false],
  ['abc123!abc123!abc', false],
  ['12345678!', false],
  ['abcdefgh!', false],
])('accepts the password %s: %s', (text, valid) => expect(isValidPassword(text)).toBe(valid));

test.each([
  ['abc123!x', '', ''],
  ['abc123!x', 'abc123!', '请输入相同密码'],
  ['abc', 'abc', PASSWORD_RULE],
  ['abc123!x', 'abc123!x', ''],
])('if the password %s is repeated as %s, shows the error "%s"', (password, confirmation, error) =>
  expect(confirmInputErrorStr(password, confirmation)).toBe(error),
);
