import type { Route, WebSocketRoute } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { GroupAction } from '../src/api/records/meeting';
import { toWire } from '../src/core/dates';
import { useApp } from './support/app';
import { focused, inRoom, isOn, join, keys, leave, onPage, pages, press } from './support/steps';

const app = useApp();

test('joins a meeting by number, and asks for the password until it is correct', async () => {
  const [zhang, li] = await Promise.all([app.signIn(1), app.signIn(2)]);
  await Promise.all([join(zhang), join(li)]);
  await zhang.getByText('李四').first().waitFor();
  await li.getByText('张三').first().waitFor();
  await leave(li);
  await expect.poll(() => zhang.getByText('李四').count()).toBe(0);

  await press(li, '加入会议');
  await press(li, '入会记录');
  await li.getByRole('button', { name: '1000-0001 产品周会' }).click();
  const number = li.getByPlaceholder('请输入会议号');
  expect(await number.inputValue()).toBe('1000-0001');
  await number.fill('10000002');
  await press(li, '加入会议');
  for (const [prompt, password] of [
    ['加入本场会议需要密码', '1'],
    ['密码错误', '22'],
    ['密码错误', '123456'],
  ] as const) {
    await li.getByText(prompt).waitFor();
    await li.getByPlaceholder('1-10位数字').fill(password);
    await press(li, '确认');
  }
  await inRoom(li, '1000-0002');
});

test('keeps the entered number after an error, and adds a meeting without its host to the join-later list', async () => {
  const zhang = await Person.signIn(app, 1);
  const soon = toWire(new Date(Date.now() + 60_000));
  const order = {
    theme: '设计评审',
    start_time: soon,
    duration: 3600,
    settings: { is_allow_join_before_host: 0 },
  };
  const [{ confid, reserve_id }] = (await zhang.call('POST /cc/v1/reserve', order)).data;
  const page = await app.signIn(2);
  await join(page, '99999999');
  await page.getByText('303001,会议不存在或已结束').waitFor();
  const number = page.getByPlaceholder('请输入会议号');
  expect(await number.inputValue()).toBe('9999-9999');

  await number.fill(confid);
  await press(page, '加入会议');
  await page.getByText('主持人暂未进入会议').waitFor();
  await press(page, '离开并添加到会议列表');
  await press(page, '取消');
  await page.getByRole('button', { name: /待加入\s*设计评审/ }).click();

  await press(page, '加入会议');
  await press(page, '知道了');
  await zhang.enter('POST /cc/v1/conferences/reserve', { reserve_id });
  await press(page, '加入会议');
  await onPage(page, '/InMeeting');
  await leave(page);
  await page.getByRole('button', { name: /进行中\s*设计评审/ }).waitFor();
  expect(await page.getByText('待加入').count()).toBe(0);
});

test('in the waiting room, the user reads messages of the host, is admitted, moved back and removed', async () => {
  const host = await Person.signIn(app, 1);
  const [{ conf }] = (await host.create({ theme: '设计评审', settings: { is_enable_waiting_room: 1 } })).data;
  const page = await app.signIn(2);
  await join(page, conf.confid);
  await page.getByText('主持人正在处理您的入会请求').waitFor();
  const mems = [{ memid: (await host.members())[1]?.memid }];

  await host.act('POST chat', { msg_to_type: 3, content: { msg: '马上开始' } });
  await page.getByRole('button', { name: '主持人 发送给 所有人 马上开始' }).waitFor();
  await host.act('PUT transfer-room', { action: 1, mems });
  await onPage(page, '/InMeeting');
  await host.act('PUT transfer-room', { action: 2, mems });
  await page.getByText('主持人将您移至等待室').waitFor();
  await onPage(page, '/WaitingRoom');
  await page.keyboard.press('Escape'); // meant for the previous page
  await host.act('PUT kickout', { persistent: 0, mems });
  await page.getByText('主持人将您移出会议').waitFor();
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('shows that the user is joining a group', async () => {
  const host = await Person.signIn(app, 1);
  const [{ conf }] = (await host.create()).data;
  const page = await app.signIn(2);
  await join(page, conf.confid);
  await inRoom(page, conf.confid.slice(0, 4));
  await host.groups('POST set', { state: GroupAction.createAndStart });
  const request = new Promise<Route>(
    (hold) => void page.route('**/cc/v1/conferences/join', hold, { times: 1 }),
  );
  await press(page, '加入');
  await page.getByRole('status').getByText('正在加入讨论组中...').waitFor();
  await (await request).continue();
  await inRoom(page, '讨论组1');
  expect(await page.getByText('请等待主持人进入会议').count()).toBe(0);
  expect(await pages(page)).toEqual(['/bottomTabbar', '/EnterMeeting', '/InMeeting']);
});

test('handles invitations from the URL, from a link, from the clipboard and from a call', async () => {
  const arg = btoa('10000002|123456');
  const page = await app.signIn(3, { query: { arg } });
  const card = page.getByRole('dialog', { name: '会议邀请' });
  await card.getByText('会议号码 1000-0002').waitFor();
  await press(page, '取消');

  const openLink = (arg: string) =>
    page.evaluate((link) => window.host!.event('link', link), `tarsel://join?arg=${btoa(arg)}`);
  const returnToApp = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.route('**/cc/v1/conferences/10000001', (route) => route.abort(), { times: 1 });
  await openLink('10000001');
  await page.getByText('网络请求出错').waitFor();
  const requests: Route[] = [];
  await page.route('**/cc/v1/conferences/10000001', (route) => void requests.push(route));
  await openLink('10000001');
  await expect.poll(() => requests.length).toBe(1);
  await Promise.all([page.waitForResponse('**/reserve/list*'), returnToApp()]);
  for (const route of requests) await route.continue();
  await card.getByText('会议号码 1000-0001').waitFor();
  expect(requests).toHaveLength(1);
  await page.unroute('**/cc/v1/conferences/10000001');

  // a newer invitation replaces the previous one, and only the newer one is removed from the clipboard
  const copy = (text: string) => page.evaluate((copied) => navigator.clipboard.writeText(copied), text);
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await copy(`看看 ${app.url}/webmeeting/?uuid=${arg}`);
  await returnToApp();
  await copy(`会议号码：1000-0002\n${app.url}/webmeeting/?uuid=${arg}`);
  await returnToApp();
  await card.getByText('会议号码 1000-0002').waitFor();
  await expect.poll(copied).toBe('');
  await card.getByRole('button', { name: '加入会议' }).click();
  await inRoom(page, '1000-0002');
  expect(await isOn(page, '麦克风')).toBe(false);
  await openLink('10000001');
  await leave(page);
  await card.getByText('会议号码 1000-0001').waitFor();
  await press(page, '取消');

  // text that was copied in the meantime stays on the clipboard, and so does an invitation to the user's own meeting
  const meetingRequests: Route[] = [];
  await page.route('**/cc/v1/conferences/*', (route) => void meetingRequests.push(route));
  await copy(`${app.url}/webmeeting/?uuid=${arg}`);
  await returnToApp();
  await expect.poll(() => meetingRequests.length).toBe(1);
  const owner = await Person.signIn(app, 3);
  const order = { start_time: toWire(new Date(Date.now() + 60_000)), duration: 3600 };
  const [{ confid }] = (await owner.call('POST /cc/v1/reserve', order)).data;
  const own = `${app.url}/webmeeting/?uuid=${btoa(confid)}`;
  await copy(own);
  await meetingRequests[0]!.continue();
  await press(page, '取消');
  for (const handled of [1, 2]) {
    await returnToApp();
    await expect.poll(() => meetingRequests.length).toBe(handled + 1);
    await Promise.all([
      page.waitForResponse(`**/conferences/${confid}`),
      meetingRequests[handled]!.continue(),
    ]);
  }
  expect(await copied()).toBe(own);
  await copy(''); // the clipboard is shared by all tests
  await page.unroute('**/cc/v1/conferences/*');

  for (const createuname of ['李四', '张三']) {
    const invitation = { createuname, confid: '10000001' };
    await page.evaluate((pushed) => window.host!.call('invitePush', pushed), invitation);
    await page.getByText(createuname).waitFor();
  }
  await press(page, '接听');
  await inRoom(page, '1000-0001');
  expect(await pages(page)).toEqual(['/bottomTabbar', '/InMeeting']);
});

test('a call stays in front of an invitation, and of a meeting that begins and ends', async () => {
  const page = await app.signIn(2);
  const owner = await Person.signIn(app, 3);
  const [{ conf }] = (await owner.create()).data;
  const card = page.getByRole('dialog', { name: '会议邀请' });
  const call = (createuname: string, confid = '10000001') =>
    page.evaluate((pushed) => window.host!.call('invitePush', pushed), { createuname, confid });
  await page.evaluate((link) => window.host!.event('link', link), `tarsel://join?arg=${btoa('10000001')}`);
  await card.waitFor();
  await call('赵敏');
  await press(page, '拒绝');
  await card.getByRole('button', { name: '取消' }).click();

  const requests: Route[] = [];
  await page.route('**/cc/v1/conferences/join', (route) => void requests.push(route), { times: 1 });
  await join(page, conf.confid);
  await expect.poll(() => requests.length).toBe(1);
  await call('张三');
  await requests[0]!.continue();
  const pagesBelowCall = async () => (await pages(page)).slice(0, -1);
  await expect.poll(pagesBelowCall).toEqual(['/bottomTabbar', '/EnterMeeting', '/InMeeting']);
  await owner.act('POST dismiss');
  await expect.poll(pagesBelowCall).toEqual(['/bottomTabbar']);

  // another call arrives while the user is joining
  await page.route('**/cc/v1/conferences/join', (route) => void requests.push(route), { times: 1 });
  await press(page, '接听');
  await expect.poll(() => requests.length).toBe(2);
  await call('王五', '10000002');
  await requests[1]!.continue();
  await page.getByText('接听后将离开当前会议').waitFor();
  await press(page, '拒绝');
  await inRoom(page);
  await call('赵敏'); // invites to the meeting that the user is in
  expect(await pages(page)).toEqual(['/bottomTabbar', '/InMeeting']);
});

test('the home page shows a call that arrived before it was open, and updates the running meetings', async () => {
  const page = await app.signIn(8);
  const call = JSON.stringify({ createuname: '张三', confid: '10000001' });
  await page.clock.install();
  const response = page.waitForResponse('**/cc/v1/conferences/99887766');
  await page.evaluate(
    async ([kept, copied]) => {
      await navigator.clipboard.writeText(copied);
      localStorage.setItem('tarsel.8.notificationData', kept);
    },
    [JSON.stringify(call), `${app.url}/webmeeting/?uuid=${btoa('99887766')}`] as const,
  );
  await page.reload();
  await response;
  await press(page, '拒绝');
  await page.getByText('会议不存在或已结束').first().waitFor();
  await press(page, '确定');

  const creator = await Person.signIn(app, 8);
  const order = { theme: '临时讨论', start_time: toWire(new Date(Date.now() - 60_000)), duration: 3600 };
  const [{ reserve_id }] = (await creator.call('POST /cc/v1/reserve', order)).data;
  await creator.enter('POST /cc/v1/conferences/reserve', { reserve_id });
  const meeting = page.getByRole('button', { name: /临时讨论/ });
  await page.clock.fastForward(60_000);
  await meeting.filter({ hasText: '进行中' }).waitFor();
  await meeting.filter({ hasText: '已开始' }).waitFor();
  await creator.act('POST dismiss');
  await page.clock.fastForward(60_000);
  await expect.poll(() => meeting.count()).toBe(0);
  await page.reload();
  await onPage(page, '/bottomTabbar');
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('shows why joining has failed, and hanging up cancels it', async () => {
  const page = await app.signIn(5);
  const running = page.getByRole('button', { name: /产品周会/ });
  const reject = (route: Route) => route.fulfill({ json: { result: 303500, msg: '会议服务器繁忙' } });
  await page.route('**/zc/v1/**', reject);
  await running.click();
  await page.getByText('连接会议失败,303500,会议服务器繁忙').waitFor();
  await press(page, '退出');

  const request = new Promise<Route>((hold) => void page.route('**/zc/v1/**', hold));
  await running.click();
  const heldRequest = await request;
  await press(page, '挂断');
  await page.getByText('离开会议').waitFor();
  await reject(heldRequest);
  await page.getByText('离开会议').waitFor({ state: 'detached' });
  expect(await page.getByText('会议服务器繁忙').count()).toBe(0);
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('going back while joining leaves the meeting', async () => {
  const page = await app.signIn(5);
  const hasLeft = new Promise<void>((done) => {
    page.on('websocket', (socket) =>
      socket.on('framesent', ({ payload }) => String(payload).includes('"leave"') && done()),
    );
  });
  await page.reload();
  const request = new Promise<Route>((hold) => void page.route('**/cc/v1/conferences/join', hold));
  await page.getByRole('button', { name: /产品周会/ }).click();
  const heldRequest = await request;
  await page.keyboard.press('Escape');
  await heldRequest.continue();
  await hasLeft;
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('offers to reconnect if the push channel is lost during a meeting', async () => {
  const page = await app.signIn(9);
  let isDisconnected = false;
  const sockets: WebSocketRoute[] = [];
  await page.routeWebSocket(/\/wss/, (socket) => {
    if (isDisconnected) return void socket.close();
    socket.connectToServer();
    sockets.push(socket);
  });
  await page.clock.install();
  await page.reload();
  await page.getByRole('button', { name: /产品周会/ }).click();
  await onPage(page, '/InMeeting');
  isDisconnected = true;
  for (const socket of sockets.splice(0)) await socket.close();
  const question = page.getByRole('alertdialog', { name: '部分会议服务已断开' });
  await expect
    .poll(async () => {
      await page.clock.runFor(9000);
      return question.isVisible();
    })
    .toBe(true);
  isDisconnected = false;
  await press(page, '重连');
  await question.waitFor({ state: 'detached' });
  await expect.poll(() => sockets.length).toBe(1);
  expect(await pages(page)).toEqual(['/bottomTabbar', '/InMeeting']);
});

test('if the host app reports an expired sign-in during a meeting, signs the user out after the meeting', async () => {
  const page = await app.enter(8);
  await page.evaluate(() => window.host!.call('pushTokenExpired'));
  expect(await pages(page)).toContain('/InMeeting');
  await leave(page);
  await page.getByText('您的账号登录状态已过期，重新登录').waitFor();
  await press(page, '确定');
  await onPage(page, '/welcomeLogin');
});

test('the host app opens a page over its own screen, and returns to the front when the page closes', async () => {
  const page = await app.signIn(6, { device: 'pad' });
  await page.evaluate(async () => {
    void window.host!.open('/MeetingPadTransition');
    void window.host!.open('/MeetingPadTransition');
    await window.host!.call('pushPadPage', { name: '/EnterMeeting' });
  });
  await onPage(page, '/EnterMeeting');
  expect((await pages(page)).filter((name) => name === '/EnterMeeting')).toHaveLength(1);
  await press(page, '取消');
  const isBack = () =>
    page.evaluate(() => window.host!.calls.filter(({ method }) => method === 'back').length);
  await expect.poll(isBack).toBe(1);
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('joins the meeting of a call itself if the host app has no screen for meetings', async () => {
  const page = await app.signIn(3);
  await page.addInitScript(() => {
    for (const [key, value] of Object.entries(localStorage))
      if (key.startsWith('tarsel.3.')) localStorage.setItem(key.slice('tarsel.3.'.length), value);
    const answer = (message: object) => window.hostPort!.onmessage!({ data: JSON.stringify(message) });
    window.hostPort = {
      onmessage: null,
      postMessage(text) {
        const { id, method } = JSON.parse(text);
        const rejection = { id, error: { code: 'unknown', message: method } };
        if (method) setTimeout(() => answer(method === 'checkDevice' ? { id, result: 0 } : rejection));
      },
    };
  });
  await page.reload();
  await onPage(page, '/bottomTabbar');
  const invitation = { createuname: '李四', confid: '10000001' };
  const call = { id: 1, channel: 'application', method: 'invitePush', arguments: invitation };
  await page.evaluate((data) => window.hostPort!.onmessage!({ data }), JSON.stringify(call));
  await press(page, '接听');
  await inRoom(page, '1000-0001');
});

test('joins and leaves a meeting with a remote control', async () => {
  const page = await app.signIn(4, { device: 'tv' });
  await expect.poll(() => focused(page)).toBe('加入会议');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('请输入会议号');
  await keys(page, 'Enter', ...'10000001', 'Enter');
  await expect.poll(() => focused(page)).toBe('屏幕名称');
  await keys(page, 'Enter', 'Enter');
  await expect.poll(() => focused(page)).toBe('加入会议');
  await keys(page, 'Enter');
  await inRoom(page, '1000-0001');
  await keys(page, 'Escape');
  await page.getByRole('button', { name: '离开会议' }).waitFor();
  await keys(page, 'ArrowDown', 'Enter');
  await expect.poll(() => focused(page)).toBe('加入会议');
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});
