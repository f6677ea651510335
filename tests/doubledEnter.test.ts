import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { closed, control, focused, inRoom, keys, moveFocusTo, open, pages, top } from './support/steps';

const app = useApp();

/**
 * Presses Enter twice, as a worn key of a remote control does. The first Enter moves the focus to `next`, and the
 * second one must do nothing there.
 */
async function doubleEnter(page: Page, next: string | RegExp) {
  const expectNext = () => expect.poll(() => focused(page)).toMatch(next);
  await keys(page, 'Enter');
  await expectNext();
  await page.keyboard.press('Enter');
  await expectNext();
}

test('if each Enter arrives twice, a user can join, mute a member, chat and leave, and removes no member by accident', async () => {
  const [page, li] = await Promise.all([app.signIn(1, { device: 'tv' }), Person.signIn(app, 2)]);
  await li.join('10000001');
  await app.dev('crowd', { confid: '10000001', people: 1, cameras: 1, still: true });
  await expect.poll(() => focused(page)).toBe('加入会议');
  await doubleEnter(page, '请输入会议号');
  await doubleEnter(page, '请输入会议号');
  await keys(page, ...'10000001');
  await doubleEnter(page, '屏幕名称');
  await moveFocusTo(page, 'ArrowDown', '加入会议');
  await doubleEnter(page, '工具栏');
  await inRoom(page);

  await keys(page, 'ArrowDown');
  await moveFocusTo(page, 'ArrowRight', '参会人');
  await doubleEnter(page, /^张三/);
  const guest = (await li.members()).find((one) => one.video_status === 1)!;
  const audioStatus = async () => (await li.member(guest.username!)).audio_status;
  const before = await audioStatus();
  const row = new RegExp(`${guest.username}$`);
  await moveFocusTo(page, 'ArrowDown', row);
  await doubleEnter(page, '关闭');
  await moveFocusTo(page, 'ArrowDown', before === 1 ? '静音' : '取消静音');
  await doubleEnter(page, row);
  await expect.poll(audioStatus).not.toBe(before);
  await doubleEnter(page, '关闭');
  await moveFocusTo(page, 'ArrowDown', '移除');
  await doubleEnter(page, '移除');
  await top(page)
    .getByText(/^从会议中移除/)
    .waitFor();
  await keys(page, 'Escape', 'Escape');
  expect(await li.members()).toHaveLength(3);

  await moveFocusTo(page, 'ArrowRight', '更多');
  await doubleEnter(page, '关闭');
  await moveFocusTo(page, 'ArrowDown', '消息');
  await doubleEnter(page, '输入消息...');
  await doubleEnter(page, '输入消息...');
  await keys(page, ...'hello');
  await moveFocusTo(page, 'ArrowRight', '发送');
  await li.pushed();
  await doubleEnter(page, '发送');
  await page.getByRole('log').getByText('hello').waitFor();
  const messages = (await li.pushed()).filter((one) => JSON.stringify(one).includes('hello'));
  expect(messages).toHaveLength(1);

  await keys(page, 'Escape', 'Escape');
  await expect.poll(() => focused(page)).toBe('关闭');
  await moveFocusTo(page, 'ArrowDown', '离开会议');
  await doubleEnter(page, '加入会议');
});

test('if each Enter arrives twice, a user can schedule a meeting and cancel a series, and starts no meeting by accident', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  const chooseForSeries = async (action: string) => {
    await moveFocusTo(page, 'ArrowDown', /月度复盘/);
    await doubleEnter(page, '更多');
    await doubleEnter(page, '修改本轮周期会议');
    await moveFocusTo(page, 'ArrowDown', action);
  };
  await moveFocusTo(page, 'ArrowRight', '预定会议');
  await doubleEnter(page, '会议主题');
  await moveFocusTo(page, 'ArrowUp', '完成');
  await doubleEnter(page, '预定会议');
  await control(page, /张三的会议/).waitFor();

  await chooseForSeries('修改本轮周期会议');
  await doubleEnter(page, '会议主题');
  await moveFocusTo(page, 'ArrowUp', '完成');
  await doubleEnter(page, /月度复盘/);
  await chooseForSeries('取消会议');
  await doubleEnter(page, '暂不');
  await moveFocusTo(page, 'ArrowUp', '取消本轮周期会议');
  await keys(page, 'Enter');
  await closed(page, '/OrderMeetingDetails');
  await control(page, /月度复盘/).waitFor({ state: 'detached' });
  await page.keyboard.press('Enter');
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('keys that were meant for the previous page neither accept nor decline a call', async () => {
  const page = await app.signIn(3, { device: 'tv' });
  await page.evaluate(() => window.host?.call('invitePush', { createuname: '李四', confid: '10000001' }));
  await expect.poll(() => focused(page)).toBe('接听');
  for (const key of ['5', 'Enter', 'ArrowLeft', 'Enter', 'Escape']) await page.keyboard.press(key);
  expect(await focused(page)).toBe('拒绝');
  await keys(page, 'Escape');
  await closed(page, '/InvitedJoinMeeting');
});

test('if each Enter arrives twice, a roll call is created once, and ends only when the user presses 停止签到', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  const creation = await open(page, '/SignIn', { signinID: '', isLive: '1', confid: '' });
  await moveFocusTo(page, 'ArrowUp', '完成');
  await doubleEnter(page, '加入会议');
  const running = { signinid: await creation.result, isLive: '1', signInDidEnd: '0', confid: '10000001' };
  await open(page, '/HistoryMeetSignInList');
  await page.evaluate((given) => window.host?.call('initSigninMemberList', given), running);
  await control(page, '停止签到').waitFor();
  await page.getByText('暂无人员签到').waitFor();
  await expect.poll(() => focused(page)).toBe('返回');
  await moveFocusTo(page, 'ArrowDown', '停止签到');
  await doubleEnter(page, '刷新');
  expect(await control(page, '停止签到').count()).toBe(0);
});

test('after an arrow key has moved the focus out of a text field, Enter works at once', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  await open(page, '/passwordLogin', { tel: '13800000001' });
  await expect.poll(() => focused(page)).toMatch(/密码/);
  await keys(page, 'Enter', ...'123', 'ArrowRight');
  await expect.poll(() => focused(page)).toBe('清除');
  await page.evaluate(() => new Promise((done) => setTimeout(done))); // the arrow key moves the focus in a later task
  await page.keyboard.press('Enter');
  await expect.poll(() => page.getByPlaceholder(/密码/).inputValue()).toBe('');
});
