import { afterAll, beforeAll, expect, test } from 'vitest';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { copiedInvitation, mayJoin } from './invitations';

const link = (text: string, port = '') =>
  `https://meet.example${port}/webmeeting/?uuid=${Buffer.from(text).toString('base64')}`;
const found = { confid: '12345678', password: '6666' };
const { web } = AppConfig;

beforeAll(() => {
  AppConfig.web = 'https://meet.example';
});
afterAll(() => {
  AppConfig.web = web;
});

test.each([
  ['the last of several links', `请加入\r\n${link('87654321|1')}\r\n${link('12345678|6666')}\r\n谢谢`, found],
  ['the other port', link('12345678|6666', ':9990'), found],
  ['a number alone', link('12345678'), { confid: '12345678', password: '' }],
  ['a link within a line', `看看 ${link('12345678|6666')}`, undefined],
  ['a link without its part', 'https://meet.example/webmeeting/', undefined],
  ['a link elsewhere', link('12345678').replace('meet.', 'evil.'), undefined],
  ['what leads to another path', link('../accounts|1'), undefined],
])('reads %s', (_, text, invitation) => {
  expect(copiedInvitation(text)).toEqual(invitation);
});

test.each([
  ['runs and is open', { status: 1, settings: { is_allow_join_before_host: 1 } }, true],
  ['runs without its host', { status: 1, settings: { is_allow_join_before_host: 0 } }, false],
  ['begins in half an hour', { status: 0, start_time: 1800 }, true],
  ['begins later', { status: 0, start_time: 1801 }, false],
  [
    'begins soon, but only with its host',
    { start_time: 1, settings: { is_allow_join_before_host: 0 } },
    false,
  ],
])('offers to join a meeting that %s: %j', (_, meeting, isOffered) => {
  new TestTime(0);
  expect(mayJoin(meeting)).toBe(isOffered);
  clock.use();
});
