import { afterAll, beforeAll, expect, test } from 'vitest';
import { AppConfig } from '../../core/AppConfig';
import { copiedInvitation } from './invitations';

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
