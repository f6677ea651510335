import type { Request, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { control, fill, isOn, join, leave, onPage, open, pages, press, top } from './support/steps';

const app = useApp();

test('starts a meeting with a password, which others need to join', async () => {
  const zhang = await app.signIn(1);
  await open(zhang, '/CreateMeeting');
  await press(zhang, '会议设置');
  await press(zhang, /^会议密码/);
  await fill(zhang, '1-10位密码', '4711');
  await press(zhang, '完成');
  await press(zhang, '开始会议');
  const title = zhang.locator('[data-page="/InMeeting"] header').getByText(/^[\d-]{9,}$/);
  const number = (await title.textContent())?.replace(/\D/g, '') ?? '';

  const li = await app.signIn(2);
  await join(li, number);
  await fill(li, '1-10位数字', '4711');
  await press(li, '确认');
  await onPage(li, '/InMeeting');
  await leave(li);
});

test("waits for the user's defaults, so that the meeting gets its password", async () => {
  const [page, self] = await Promise.all([app.signIn(1), Person.signIn(app, 1)]);
  /** Opens the page and holds the request for the defaults. */
  const openWithSlowDefaults = async (configvalue: string) => {
    const uc = [{ cid: 15, userid: String(self.user.id), configvalue }];
    await self.call('POST /psc/v1/writemeetinguserconfig', { uc });
    const path = '**/querymeetingconfigbytype?*';
    const heldRequest = new Promise<Route>((hold) => void page.route(path, hold, { times: 1 }));
    await open(page, '/CreateMeeting');
    return heldRequest;
  };
  const isCreation = (request: Request) =>
    request.method() === 'POST' && request.url().endsWith('/cc/v1/conferences');

  const slow = await openWithSlowDefaults('4711');
  const creation = page.waitForRequest(isCreation);
  await press(page, '开始会议');
  await page.getByText('请求中...').waitFor();
  await slow.continue();
  expect((await creation).postDataJSON()).toMatchObject({ password: '4711' });
  await onPage(page, '/InMeeting');
  await leave(page);

  const lost = await openWithSlowDefaults('4712');
  await press(page, '会议设置');
  await lost.abort();
  await onPage(page, '/CreateMeetingSet');
  expect(await page.getByPlaceholder('1-10位密码').inputValue()).toBe('4712');
});

test("tells the user that the settings page doesn't show their defaults, because they can't be loaded", async () => {
  const page = await app.signIn(1);
  await page.route('**/querymeetingconfigbytype?*', (route) => route.abort());
  await open(page, '/CreateMeetingSet');
  await page.getByText('暂时无法获取会议设置').waitFor();
});

test('asks before it starts a meeting without a password because the defaults are unavailable', async () => {
  const page = await app.signIn(1);
  await page.clock.install();
  let requests = 0;
  await page.route('**/querymeetingconfigbytype?*', () => void requests++); // never responds
  await open(page, '/CreateMeeting');
  const waitForTimeout = async () => {
    await page.getByText('请求中...').waitFor();
    await page.clock.fastForward(5000);
  };
  await press(page, '会议设置');
  await waitForTimeout();
  await page.getByText('暂时无法获取会议设置').waitFor();
  expect(await pages(page)).toEqual(['/bottomTabbar', '/CreateMeeting']);

  const question = page.getByText('是否不使用会议密码和等待室');
  await press(page, '开始会议');
  await waitForTimeout();
  await question.waitFor();
  await press(page, '取消');
  await press(page, '开始会议');
  await waitForTimeout();
  await press(page, '直接开始');
  await onPage(page, '/InMeeting');
  expect(requests).toBe(3);
});

test('closes the preview of the camera during a call, so that the next meeting can use it', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeeting');
  await press(page, '摄像头');
  const video = page.locator('[data-page="/CreateMeeting"] video');
  const track = await video.evaluateHandle(
    (shown: HTMLVideoElement) => (shown.srcObject as MediaStream).getVideoTracks()[0],
  );
  const isOpen = () => track.evaluate((opened) => opened?.readyState === 'live');
  expect(await isOpen()).toBe(true);
  await page.evaluate(() => window.host?.call('invitePush', { createuname: '李四', confid: '10000001' }));
  await expect.poll(isOpen).toBe(false);
  await press(page, '拒绝');
  await video.waitFor();
});

test('joins with the camera on if its preview has not started yet', async () => {
  const page = await app.signIn(1);
  await open(page, '/CreateMeeting');
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    mediaDevices.getUserMedia = () => {
      Reflect.deleteProperty(mediaDevices, 'getUserMedia');
      return new Promise(() => {});
    };
  });
  await press(page, '摄像头');
  await press(page, '开始会议');
  await onPage(page, '/InMeeting');
  await expect.poll(() => isOn(page, '摄像头')).toBe(true);
});

test("saves the host's settings, and shows the old value if the service rejects a change", async () => {
  const [host, li] = await Promise.all([app.enter(1), app.enter(2)]);
  await open(host, '/MeetingSet');
  await press(host, /^锁定会议/);
  await expect.poll(() => isOn(host, /^锁定会议/)).toBe(true);
  await press(host, /^聊天范围/);
  await press(host, '禁止所有人聊天');
  await top(host).getByText('全体参会人无法发送消息').waitFor();
  await press(host, '返回');
  await control(host, /^聊天范围.*禁止所有人聊天/).waitFor();

  await host.route('**/settings', (route) => route.fulfill({ json: { result: 303403, msg: '现在不行' } }));
  await press(host, /^锁定会议/);
  await host.getByText('现在不行').waitFor();
  await expect.poll(() => isOn(host, /^锁定会议/)).toBe(true);
  await open(li, '/MeetingSet');
  expect(await control(li, /^锁定会议/).count()).toBe(0);
  await li.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new Error('the device is full');
    };
  });
  await press(li, '显示已加会时长');
  await li.getByText('操作失败').waitFor();
  await expect.poll(() => isOn(li, '显示已加会时长')).toBe(true);
});

test('a co-host sees and changes the settings of the meeting until they lose that role', async () => {
  const [zhang, li] = await Promise.all([Person.signIn(app, 1), app.enter(2)]);
  await zhang.join('10000001');
  const { memid } = await zhang.member('李四');
  const setCoHost = (action: 0 | 1) => zhang.act('PUT cohost', { mem: { memid }, action });
  await setCoHost(1);
  await open(li, '/MeetingSet');
  await press(li, /^聊天范围.*公屏和私人聊天/);
  await zhang.act('PUT settings', { chat_priviledge_type: 4 });
  await top(li).getByText('全体参会人无法发送消息').waitFor();
  await press(li, '允许所有人公屏和私人聊天');
  await top(li).getByText('全体参会人可以发送公共消息和私密消息').waitFor();
  await press(li, '返回');

  await press(li, /^成员入会静音/);
  const ticked = () => top(li).locator('[aria-pressed=true]').textContent();
  for (const [type, title] of ['不静音', '全体静音', '多于6人静音'].entries()) {
    await zhang.act('PUT settings', { participant_join_mute_type: type });
    await expect.poll(ticked).toBe(title);
  }
  await press(li, '全体静音');
  await expect.poll(ticked).toBe('全体静音');
  expect((await zhang.meeting()).settings.participant_join_mute_type).toBe(1);
  await setCoHost(0);
  await onPage(li, '/MeetingSet');
  await control(li, /^锁定会议/).waitFor({ state: 'detached' });
});

test('the watermark page returns the mode that it was opened with, also 0', async () => {
  const page = await app.signIn(1);
  const { result } = await open(page, '/WaterMarkSet', { waterMarkMode: 0 });
  expect(await top(page).locator('[aria-pressed=true]').count()).toBe(0);
  await press(page, '确定');
  expect(await result).toBe(0);
});
