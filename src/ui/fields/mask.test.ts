import { expect, test } from 'vitest';
import { digitsFor, formatPhone, MASKS, masked } from './mask';

test.each<[keyof typeof MASKS, typed: string, shown: string]>([
  ['phone', '138', '138'],
  ['phone', '1381', '138 1'],
  ['phone', '138 1234 5678', '138 1234 5678'],
  ['phone', '12345678901234567', '123 4567 890123456'],
  ['phone', '１３a8-1', '138 1'],
  ['phone', '+86 138-0000-0001', '138 0000 0001'],
  ['phone', '（＋８６）13800000001', '138 0000 0001'],
  ['meetingNumber', '12345678901234', '1234-5678-901'],
  ['meetingNumber', '12ab34', '1234'],
  ['meetingPassword', '12345678901', '1234567890'],
])('the %s mask formats %s', (mask, typed, shown) => {
  expect(masked(MASKS[mask], digitsFor(MASKS[mask], typed))).toBe(shown);
});

test.each([
  `邀请您参加会议 会议主题：20270102周会 会议号码：1000-0002 点击链接： https://meet.example/webmeeting/?uuid=${btoa('10000002|66')}`,
  '13800000001邀请您，会议号码：1000 0002 会议密码：12345678',
  '2027-01-02 10:00开会，会议号１０００－０００２ 10:00',
  '今晚 1000-0002',
])('a field for a meeting number takes it from the invitation %s', (invitation) => {
  expect(digitsFor(MASKS.meetingNumber, invitation)).toBe('10000002');
});

test.each([
  ['13812345678', '138 1234 5678'],
  ['01012345678', '0101 2345 678'],
  ['13812345678901', '138 1234 56...'],
  ['', ''],
])('formatPhone(%s) is %s', (tel, formatted) => expect(formatPhone(tel)).toBe(formatted));
