import { afterAll, beforeAll, expect, test } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import { loginOut } from '../../api/account';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { acceptLink, invitation, keepInvitation } from '../../core/invitation';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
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
  ['a link to port 9990', link('12345678|6666', ':9990'), found],
  ['a link that another application has extended', `${link('12345678|6666')}&from=chat `, found],
  ['a number without a password', link('12345678'), { confid: '12345678', password: '' }],
  ['a link within a line', `看看 ${link('12345678|6666')}`, undefined],
  ['a link without parameters', 'https://meet.example/webmeeting/', undefined],
  ['a link to another server', link('12345678').replace('meet.', 'evil.'), undefined],
  ['a number of more than 20 digits', link('1'.repeat(21)), undefined],
  ['a path instead of a number', link('../accounts|1'), undefined],
])('reads the invitation in a copied text: %s', (_, text, invitation) => {
  expect(copiedInvitation(text)).toEqual(invitation);
});

test('forgets an opened link at the sign-out, or after half an hour without a sign-in', async () => {
  const time = new TestTime();
  userDefault.open(memoryStore());
  userDefault.loginState.value = true;
  keepInvitation(memoryStore());
  const open = () => acceptLink(`tarsel://join?arg=${btoa('12345678|6666')}`);
  open();
  // the user is in a long meeting
  await time.advance(60 * 60_000);
  expect(invitation.value).toEqual(found);
  loginOut();
  expect(invitation.value).toBeUndefined();
  open();
  await time.advance(29 * 60_000);
  expect(invitation.value).toEqual(found);
  await time.advance(60_000);
  expect(invitation.value).toBeUndefined();
  clock.use();
});
