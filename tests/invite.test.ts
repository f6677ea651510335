/*
 * Drives the app in a browser through inviting people by phone number, from the contacts and by
 * room system address, then through a call that interrupts a form, and a tap on the contact index
 * in a low window. Each test asks `app` for its own page and passes it to the step helpers. The
 * first test is one long sequence: its last lines look for contacts chosen much earlier.
 */
import { expect, test } from 'vitest';
import { useApp } from './support/app';
import {
  control,
  fill,
  focused,
  inRoom,
  keys,
  leave,
  onPage,
  open,
  pages,
  press,
  top,
} from './support/steps';

const app = useApp();

test('calls a phone number, contacts and a room system', async () => {
  const page = await app.enter(1);
  // Waits for 'attached' and not for visible, because another page lies over the meeting page when
  // the names are looked up.
  const isInRoom = (name: string) =>
    page.locator('[data-page="/InMeeting"]').getByText(name).first().waitFor({ state: 'attached' });

  const dialling = await open(page, '/DialInvite');
  await press(page, '呼叫');
  await page.getByText('您还没有输入要邀请的手机号').waitFor();
  await press(page, '1');
  await open(page, '/MeetingChat');
  await keys(page, '9'); // on the page that covers the dial pad
  await press(page, '返回');
  await expect.poll(() => focused(page)).toBe('1');
  // With the 1 pressed earlier this types 13800000002#; Backspace takes off the # and Enter dials
  // the eleven digits. The poll above must succeed first, or the keys could go elsewhere.
  await keys(page, ...'3800000002#', 'Backspace', 'Enter');
  expect(await dialling.result).toBe(1);

  const { result } = await open(page, '/contactSelect', { type: 'single' });
  await press(page, '搜索');
  await fill(page, '输入成员名称', '李四');
  await press(page, /李四/);
  expect(await result).toMatchObject({ name: '李四' });
  await onPage(page, '/InMeeting');
  expect((await pages(page)).pop()).toBe('/InMeeting');

  await open(page, '/contactSelect');
  await press(page, '搜索');
  await fill(page, '输入成员名称', '王五');
  await top(page).getByRole('checkbox').first().click();
  await keys(page, 'Escape');
  await press(page, '邀请');

  await open(page, '/SipInvite');
  await press(page, '呼出');
  await fill(page, '请输入会议室 URI 或 IP地址', 'sip:a.invalid ');
  await press(page, '呼叫');
  await press(page, '关闭');
  await open(page, '/SipInvite');
  await top(page).getByText('sip:a.invalid ').waitFor();
  await page.getByText('邀请失败，对方不在线').waitFor();
  await onPage(page, '/SipInvite');
  await Promise.all(['李四', '王五'].map(isInRoom));
});

test('after a call, the user returns to the form that it interrupted', async () => {
  const page = await app.signIn(3);
  await press(page, '预定会议');
  await onPage(page, '/CreatOrderMeeting');
  const theme = top(page).getByRole('textbox').first();
  await theme.fill('季度总结');
  await page.evaluate(() => window.host?.call('invitePush', { createuname: '李四', confid: '10000001' }));
  await press(page, '接听');
  await inRoom(page);
  await leave(page);
  expect(await pages(page)).toEqual(['/bottomTabbar', '/CreatOrderMeeting']);
  // A form built anew would give the same list of pages; the typed text shows that its state
  // survived the call.
  expect(await theme.inputValue()).toBe('季度总结');
});

test('the last letter of the address book can be pressed on a phone in landscape', async () => {
  const page = await app.enter(1);
  await page.setViewportSize({ width: 812, height: 375 });
  await open(page, '/contactSelect');
  await press(page, 'Z');
  await expect.poll(() => control(page, 'Z').getAttribute('aria-current')).toBe('true');
});
