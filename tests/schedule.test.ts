import type { Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import type { OrderModel } from '../src/api/records/reservation';
import { useApp } from './support/app';
import {
  closed,
  control,
  fill,
  focused,
  isOn,
  keys,
  leave,
  moveFocusTo,
  onPage,
  pages,
  press,
  top,
} from './support/steps';

const app = useApp();

test.each([{ variants: [] }, { variants: ['lateLists', 'newReserveId'] }])(
  'schedules, changes and cancels a meeting, also in the device calendar, with %o',
  async ({ variants }) => {
    await app.dev('variants', { variants });
    const page = await app.signIn(3);
    const row = (theme: string) => page.getByRole('button', { name: new RegExp(theme) });
    const calendar = () => page.evaluate(() => window.host!.calendar.map(({ theme }) => theme));
    const permit = (answer: 'granted' | 'denied') =>
      page.evaluate((given) => Object.assign(window.host!.permissions, { calendar: given }), answer);

    await press(page, '预定会议');
    await fill(page, '王五的会议', '设计评审');
    await permit('denied');
    await press(page, '添加到日历');
    await expect.poll(() => isOn(page, '添加到日历')).toBe(false);
    await permit('granted');
    await press(page, '添加到日历');
    await press(page, /^会议密码/);
    await fill(page, '1-10位密码', '8866');
    await app.dev('reply', { path: '/cc/v1/reserve', body: { result: 303099, msg: '预约已达上限' } });
    await press(page, '完成');
    await page.getByText('预约已达上限').waitFor();
    await press(page, '完成');
    await row('设计评审').click();
    expect(await calendar()).toEqual(['设计评审']);

    await press(page, '分享');
    await page.getByText('已成功复制到剪切板').waitFor();
    const copied = await page.evaluate(() => navigator.clipboard.readText());
    await page.evaluate(() => navigator.clipboard.writeText('')); // the clipboard is shared by all tests
    expect(copied).toMatch(/^王五邀请您参加会议\n会议主题：设计评审\n会议号码：6000-0003\n会议密码：8866/);

    await press(page, '更多');
    await press(page, '编辑');
    expect(await control(page, '使用随机会议号码').isDisabled()).toBe(true);
    await fill(page, '设计评审', '方案评审');
    await press(page, '完成');
    await row('方案评审').click();
    await expect.poll(calendar).toEqual(['方案评审']);

    await press(page, '更多');
    await press(page, '删除');
    await page.route('**/cc/v1/reserve/list?*', () => {}); // the meeting disappears before the new list arrives
    await press(page, '删除');
    await onPage(page, '/bottomTabbar');
    await expect.poll(() => row('方案评审').count()).toBe(0);
    expect(await calendar()).toEqual([]);
  },
);

test('starts a scheduled meeting, or joins it if it is already running', async () => {
  const page = await app.signIn(3);
  const meeting = page.getByRole('button', { name: /候选人面试/ });
  await meeting.click();
  await press(page, '开始会议');
  await onPage(page, '/InMeeting');
  await leave(page);

  const otherDevice = await Person.signIn(app, 3);
  const [{ list }] = (await otherDevice.call('GET /cc/v1/reserve/list')).data;
  await page.getByRole('button', { name: /客户方案沟通/ }).click();
  await otherDevice.enter('POST /cc/v1/conferences/reserve', { reserve_id: list[0].reserve_id });
  await press(page, '开始会议');
  await page.getByText('会议已存在，是否直接加入会议').waitFor();
  await press(page, '加入');
  await onPage(page, '/InMeeting');
});

test.each([{ variants: [] }, { variants: ['reversedSeries', 'reusedReserveId'] }])(
  'changes and cancels one meeting of a series, then all of them, with %o',
  async ({ variants }) => {
    await app.dev('variants', { variants });
    const page = await app.signIn(4);
    const left = (count: number) => page.getByText(`每个工作日一场，剩余${count}场 >`).waitFor();
    const series = page.getByRole('button', { name: /每日站会/ });
    await series.click();
    await left(15);
    await press(page, /剩余15场/);
    await page.getByRole('button', { name: /周/ }).nth(1).click();
    await press(page, '更多');
    await press(page, '编辑');
    await fill(page, '每日站会', '站会改期');
    await press(page, '完成');
    await page.getByText('主题:站会改期').waitFor();
    await press(page, '返回');
    await page.getByText(/剩余14场/).waitFor();
    await page.getByRole('button', { name: /周/ }).first().click();
    await press(page, '更多');
    await press(page, '删除');
    await press(page, '删除');
    await page.getByText(/剩余13场/).waitFor();
    await press(page, '返回');
    await left(13);

    await press(page, '更多');
    await press(page, '修改本轮周期会议');
    await fill(page, '每日站会', '晨会');
    await press(page, '完成');
    await onPage(page, '/bottomTabbar');
    await page.getByRole('button', { name: /晨会/ }).click();
    await left(13);
    await press(page, '更多');
    await press(page, '取消会议');
    await press(page, '取消会议');
    await page.getByRole('button', { name: /晨会/ }).click();
    await left(12);
    // another device changes the next meeting alone, so that it leaves the series
    const otherDevice = await Person.signIn(app, 4);
    const days: { list: OrderModel[] }[] = (await otherDevice.call('GET /cc/v1/reserve/list')).data;
    const next = days.flatMap(({ list }) => list).find(({ theme }) => theme === '晨会');
    const { reserve_id, ...alone } = { ...next, theme: '单独开会', cycle_id: '' };
    await otherDevice.call(`PUT /cc/v1/reserve/${reserve_id}`, alone);
    await press(page, '更多');
    await press(page, '取消会议');
    await press(page, '取消本轮周期会议');
    await onPage(page, '/bottomTabbar');
    await page.getByRole('button', { name: /站会改期/ }).waitFor();
    await page.getByRole('button', { name: /单独开会/ }).waitFor();
    const { data } = await otherDevice.call('GET /cc/v1/reserve/list');
    expect(JSON.stringify(data)).not.toContain('晨会');
    expect(await page.getByRole('button', { name: /晨会/ }).count()).toBe(0);
  },
);

test('shows what the user has scheduled, changed and cancelled on another device', async () => {
  const page = await app.signIn(3);
  await page.clock.install();
  await page.reload();
  await page.getByRole('button', { name: /候选人面试/ }).waitFor();
  const otherDevice = await Person.signIn(app, 3);
  const days: { list: OrderModel[] }[] = (await otherDevice.call('GET /cc/v1/reserve/list')).data;
  const orders = days.flatMap(({ list }) => list);
  const change = async (theme: string, more: OrderModel) => {
    const { reserve_id, ...order } = orders.find((one) => one.theme === theme)!;
    await otherDevice.call(`PUT /cc/v1/reserve/${reserve_id}`, { ...order, ...more });
  };
  const edit = async (theme: string, title: string) => {
    await page.getByRole('button', { name: new RegExp(theme) }).click();
    await press(page, '更多');
    await press(page, title);
  };
  const password = () => top(page).getByPlaceholder('1-10位密码').inputValue();

  await change('候选人面试', { password: '4711', settings: { is_enable_waiting_room: 1 } });
  await change('每日站会', { password: '4712' });
  await edit('候选人面试', '编辑');
  expect([await password(), await isOn(page, /^使用等待室/)]).toEqual(['4711', true]);
  await press(page, '完成');
  await edit('每日站会', '修改本轮周期会议');
  expect(await password()).toBe('4712');
  await press(page, '取消');
  await press(page, '更多');
  await press(page, '修改本场会议');
  expect(await password()).toBe('4712');
  await press(page, '取消');
  await press(page, '返回');

  const { reserve_id, start_time } = orders.find(({ theme }) => theme === '季度总结会')!;
  await page.getByRole('button', { name: /季度总结会/ }).click();
  await otherDevice.call(`DELETE /cc/v1/reserve/${reserve_id}`, {});
  await press(page, '更多');
  await press(page, '编辑');
  await page.getByText('会议已取消或已结束').waitFor();
  expect(await pages(page)).toEqual(['/bottomTabbar', '/OrderMeetingDetails']);
  await press(page, '更多');
  await press(page, '删除');
  await press(page, '删除');
  await closed(page, '/OrderMeetingDetails');

  await otherDevice.call('POST /cc/v1/reserve', { theme: '另一台设备', start_time, duration: 1800 });
  await page.clock.fastForward(60_000);
  await page.getByRole('button', { name: /另一台设备/ }).waitFor();
});

/** Lets the service handle a request, but not the application get the response. */
const loseResponse = async (route: Route) => {
  await route.fetch();
  await route.abort();
};

test.each([{ variants: [] }, { variants: ['newReserveId'] }])(
  'merges the changes of two devices, and asks if both have changed the same field, with %o',
  async ({ variants }) => {
    await app.dev('variants', { variants });
    const page = await app.signIn(3);
    const otherDevice = await Person.signIn(app, 3);
    const scheduled = async () => {
      const days: { list: OrderModel[] }[] = (await otherDevice.call('GET /cc/v1/reserve/list')).data;
      return days.flatMap(({ list }) => list);
    };
    const { uuid } = (await scheduled()).find(({ theme }) => theme === '候选人面试')!;
    const interview = async () => (await scheduled()).find((order) => order.uuid === uuid)!;
    const change = async (more: OrderModel) => {
      const { reserve_id, ...order } = await interview();
      await otherDevice.call(`PUT /cc/v1/reserve/${reserve_id}`, { ...order, ...more });
    };
    const edit = async (before: string, theme: string) => {
      await page.getByRole('button', { name: new RegExp(before) }).click();
      await press(page, '更多');
      await press(page, '编辑');
      await fill(page, before, theme);
    };

    // the change that the service already has is this device's own
    await edit('候选人面试', '笔试');
    await page.route(/reserve\/(?!list)/, loseResponse, { times: 1 });
    await press(page, '完成');
    await page.getByText('网络请求出错，请稍后重试').waitFor();
    await fill(page, '候选人面试', '初试');
    await change({ duration: 600 });
    await press(page, '完成');
    await onPage(page, '/bottomTabbar');
    expect(await interview()).toMatchObject({ theme: '初试', duration: 600 });

    await edit('初试', '面试');
    await change({ theme: '复试', duration: 900 });
    await press(page, '完成');
    await page.getByText('其他设备也修改了“会议主题”').waitFor();
    await press(page, '返回');
    await fill(page, '复试', '终试');
    await press(page, '完成');
    await onPage(page, '/bottomTabbar');
    expect(await interview()).toMatchObject({ theme: '终试', duration: 900 });

    await edit('终试', '面试');
    await change({ theme: '二面' });
    await press(page, '完成');
    await press(page, '替换');
    await onPage(page, '/bottomTabbar');
    expect((await interview()).theme).toBe('面试');

    await edit('面试', '初试');
    await app.dev('reply', { path: '/reserve/list', status: 500 });
    await press(page, '完成');
    await onPage(page, '/bottomTabbar');
    expect((await interview()).theme).toBe('初试');
  },
);

test('a call that the user accepts while a change is being saved goes on afterwards', async () => {
  const page = await app.signIn(3);
  await page.getByRole('button', { name: /候选人面试/ }).click();
  await press(page, '更多');
  await press(page, '编辑');
  const saving = new Promise<Route>((hold) => void page.route(/reserve\/(?!list)/, hold, { times: 1 }));
  await press(page, '完成');
  const request = await saving;
  await page.evaluate(() => window.host?.call('invitePush', { createuname: '李四', confid: '10000001' }));
  await press(page, '接听');
  await onPage(page, '/InMeeting');
  await request.continue();
  await closed(page, '/CreatOrderMeeting');
  expect(await pages(page)).toEqual(['/bottomTabbar', '/InMeeting']);
});

test('schedules a meeting once if the response to the first attempt was lost', async () => {
  const page = await app.signIn(3);
  await press(page, '预定会议');
  await fill(page, '王五的会议', '设计评审');
  await page.route('**/cc/v1/reserve', loseResponse, { times: 1 });
  await press(page, '完成');
  await page.getByText('网络请求出错，请稍后重试').waitFor();
  await fill(page, '王五的会议', '方案评审');
  await press(page, '完成');
  await closed(page, '/CreatOrderMeeting');
  await page.getByText('方案评审').waitFor();
  expect(await page.getByText('设计评审').count()).toBe(0);
});

test('cancels a meeting although the response gets lost and the service still lists it', async () => {
  await app.dev('variants', { variants: ['lateLists'] });
  const page = await app.signIn(3);
  const meeting = page.getByRole('button', { name: /候选人面试/ });
  await meeting.click();
  await press(page, '更多');
  await press(page, '删除');
  await page.route(/reserve\/(?!list)/, loseResponse, { times: 1 });
  await press(page, '删除');
  await onPage(page, '/bottomTabbar');
  await expect.poll(() => meeting.count()).toBe(0);
});

test('asks before it discards the changes in the form', async () => {
  const page = await app.signIn(3);
  await press(page, '预定会议');
  await press(page, '取消');
  await press(page, '预定会议');
  await fill(page, '王五的会议', '设计评审');
  await keys(page, 'Escape');
  await press(page, '继续编辑');
  const reloading = page.waitForEvent('dialog');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await (await reloading).dismiss();
  expect(await page.getByPlaceholder('王五的会议').inputValue()).toBe('设计评审');
  await fill(page, '王五的会议', '方案评审');
  await press(page, '取消');
  await press(page, '放弃');
  await closed(page, '/CreatOrderMeeting');
});

test('a window with unsaved changes reloads without a question if another window signs the user out', async () => {
  const other = await app.signIn(3);
  const context = other.context();
  // windows without "as" share their settings
  await other.evaluate(() => {
    for (const [key, value] of Object.entries(localStorage))
      localStorage.setItem(key.replace('tarsel.3.', 'tarsel..'), value);
  });
  const page = await app.visit({ context });
  await press(page, '预定会议');
  await fill(page, '王五的会议', '设计评审');
  const asked = page.waitForEvent('dialog').then(() => 'asked');
  const reloaded = page.waitForEvent('framenavigated').then(() => 'reloaded');
  await other.evaluate(() => localStorage.removeItem('tarsel..user_id'));
  expect(await Promise.race([asked, reloaded])).toBe('reloaded');
});

test('a meeting without a start time and a theme can be opened and cancelled', async () => {
  const page = await app.signIn(4);
  const faults: string[] = [];
  page.on('pageerror', ({ message }) => faults.push(message));
  await page.route('**/cc/v1/reserve/cycle/**', async (route) => {
    const reply = await (await route.fetch()).json();
    const data = reply.data.map(({ start_time, theme, ...rest }: OrderModel) => rest);
    await route.fulfill({ json: { ...reply, data } });
  });
  await page.getByRole('button', { name: /每日站会/ }).click();
  await press(page, /剩余15场/);
  await page
    .getByRole('button', { name: /时间未知/ })
    .first()
    .click();
  await top(page).getByText('主题:无').waitFor();
  await press(page, '更多');
  await press(page, '删除');
  expect(await top(page).textContent()).toMatch(/^提示确定删除“\d+”？/);
  await press(page, '删除');
  await page.getByText(/剩余14场/).waitFor();
  await page.unrouteAll({ behavior: 'ignoreErrors' }); // the list may be loading again
  expect(faults).toEqual([]);
});

test('loads a series again after a failure, and returns to the home page when another device cancels it', async () => {
  const page = await app.signIn(4);
  const list = '**/cc/v1/reserve/cycle/**';
  await page.route(list, (route) => route.abort());
  await page.getByRole('button', { name: /每日站会/ }).click();
  await press(page, /剩余15场/);
  await control(page, '重新加载').waitFor();
  await page.unroute(list);
  await press(page, '重新加载');
  await page.getByRole('button', { name: /周/ }).first().click();

  const otherDevice = await Person.signIn(app, 4);
  const days: { list: OrderModel[] }[] = (await otherDevice.call('GET /cc/v1/reserve/list')).data;
  const series = days.flatMap(({ list }) => list).find(({ theme }) => theme === '每日站会');
  await otherDevice.call(`DELETE /cc/v1/reserve/${series?.reserve_id}`, { cycle_id: series?.cycle_id });
  await press(page, '返回');
  await onPage(page, '/bottomTabbar');
  await expect.poll(() => pages(page)).toEqual(['/bottomTabbar']);
  await page.evaluate(() => window.host!.open('/CycleMeetList')); // without a series the page closes at once
  expect(await pages(page)).toEqual(['/bottomTabbar']);
});

test('keeps the focus in a long series after one of its meetings was opened', async () => {
  const page = await app.signIn(4, { device: 'tv' });
  await moveFocusTo(page, 'ArrowDown', /每日站会/);
  await keys(page, 'Enter');
  await moveFocusTo(page, 'ArrowDown', /^周期/);
  await keys(page, 'Enter');
  await onPage(page, '/CycleMeetList');
  const last = page.getByRole('button', { name: /周/ }).nth(14);
  while (!(await last.evaluateAll(([row]) => row === document.activeElement))) await keys(page, 'ArrowDown');
  const day = await focused(page);
  await keys(page, 'Enter');
  await control(page, '开始会议').waitFor();
  const reloaded = page.waitForResponse(/cycle.*page_index=2/);
  await keys(page, 'Escape');
  await reloaded;
  expect(await focused(page)).toBe(day);
});

test('schedules a meeting with a remote control', async () => {
  const page = await app.signIn(5, { device: 'tv' });
  const choose = async (key: string, name: string) => {
    await moveFocusTo(page, key, name);
    await keys(page, 'Enter');
  };
  await choose('ArrowRight', '预定会议');
  await onPage(page, '/CreatOrderMeeting');
  await choose('ArrowDown', '时长30分钟');
  await page.locator('[role=spinbutton]:focus').waitFor();
  await keys(page, 'ArrowDown', 'ArrowRight', 'ArrowRight', 'Enter');
  await page.getByText('1小时30分钟').waitFor();
  await choose('ArrowUp', '会议主题');
  await keys(page, 'ArrowUp', 'Enter');
  await page.getByRole('button', { name: /陈晨的会议/ }).waitFor();
});
