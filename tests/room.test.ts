import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';

const app = useApp();

const visible = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true });
/** Controls of the room take no second press for a while. */
const press = async (page: Page, name: string | RegExp) => {
  await page.waitForTimeout(600);
  await visible(page, name).click();
};
const isOn = (page: Page, name: string) => visible(page, name).getAttribute('aria-pressed');

const visit = (as: number, device: 'phone' | 'pad' | 'tv' = 'pad') =>
  app.visit({ device, query: { as: String(as) } });

async function enter(page: Page) {
  await visible(page, '加入会议').click();
  await page.getByPlaceholder('请输入会议号').fill('10000001');
  await visible(page, '加入会议').click();
  await page.locator('[data-page="/InMeeting"]').getByText('1000-0001').waitFor();
  return page;
}

/** How many pictures move on screen. */
const pictures = (page: Page) =>
  page.evaluate(
    () =>
      [...document.querySelectorAll('video')].filter((video) => {
        const { left, right, width } = video.getBoundingClientRect();
        return (
          width &&
          right > 1 &&
          left < innerWidth - 1 &&
          video.videoWidth &&
          getComputedStyle(video).opacity === '1'
        );
      }).length,
  );

/** The members whose cameras the SFU was asked for, and not yet asked to stop. */
function watchReceived(page: Page) {
  const received = new Set<string>();
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const { method, data } = JSON.parse(String(payload));
      if (data?.subscribeType !== 1) return;
      for (const memid of data.memlist) {
        if (method === 'subscribeProduce') received.add(memid);
        else received.delete(memid);
      }
    }),
  );
  return received;
}

test('two people see each other, turn devices on and off, share, leave and end', async () => {
  const zhang = await enter(await visit(1));
  const li = await enter(await visit(2, 'phone'));
  for (const name of ['麦克风', '摄像头']) {
    await press(zhang, name);
    await expect.poll(() => isOn(zhang, name)).toBe('true');
  }
  await expect.poll(() => pictures(li)).toBe(1);
  await press(zhang, '摄像头');
  await expect.poll(() => pictures(li)).toBe(0);

  await press(zhang, '共享');
  await press(zhang, /屏幕/);
  await li.getByRole('img', { name: '张三的共享' }).waitFor();
  await expect.poll(() => pictures(li)).toBe(1);
  await press(li, '共享');
  await press(li, '离开共享');
  await expect.poll(() => pictures(li)).toBe(0);
  await press(li, '共享');
  await press(li, '回到共享');
  await expect.poll(() => pictures(li)).toBe(1);
  await press(zhang, '共享');
  await press(zhang, '停止');
  await expect.poll(() => pictures(li)).toBe(0);

  await press(li, '离开');
  await press(li, '离开会议');
  await li.locator('[data-page="/InMeeting"]').waitFor({ state: 'detached' });
  const again = await enter(li);
  await press(zhang, '离开');
  await press(zhang, '结束会议');
  await again.getByText('会议已结束').waitFor();
});

test('only those on screen are received, also while the pages are turned', async () => {
  await fetch(`${app.url}/dev/crowd`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ confid: '10000001', people: 30, cameras: 30 }),
  });
  const page = await visit(3, 'phone');
  const received = watchReceived(page);
  await enter(page);
  const isSeen = (count: number) =>
    expect.poll(async () => [received.size, await pictures(page)]).toEqual([count, count]);
  await isSeen(1);
  await page.getByLabel('视频').click();
  for (const [turn, tiles] of [
    ['画廊', 3], // beside the person, whose camera is off
    ['画廊', 4],
    ['发言者', 1],
  ] as const) {
    await visible(page, turn).click();
    await isSeen(tiles);
  }
});

test('what the host asks for is opened with a yes, and what is open already stays so; a recording is accepted once', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await enter(await visit(2));
  const [{ memlist }] = (await host.call(`GET /cc/v1/conferences/${host.uuid}/participants`)).data;
  const mems = memlist.filter(({ username }: { username: string }) => username === '李四');
  const ask = () => host.act('PUT mute', { mute: 0, mems: [{ memid: mems[0].memid }] });
  await ask();
  await li.getByRole('alertdialog').getByRole('button', { name: '解除静音' }).waitFor();
  await ask();
  await li.evaluate(() => document.querySelector<HTMLElement>('[aria-label="麦克风"]')?.click());
  await expect.poll(() => li.locator('[aria-label="麦克风"]').getAttribute('aria-pressed')).toBe('true');
  await li.getByRole('button', { name: '解除静音' }).click();
  await li.waitForTimeout(1000);
  expect([await isOn(li, '麦克风'), await li.getByRole('alertdialog').count()]).toEqual(['true', 0]);

  await host.act('POST cloud-recording', { action: 1 });
  await visible(li, '继续参会').click();
  await li.waitForTimeout(1000);
  expect(await li.getByRole('alertdialog').count()).toBe(0);
  await host.act('POST cloud-recording', { action: 4 });
  host.socket.close();
});

test('a member follows the cards into a group and back', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await enter(await visit(2));
  const groups = (body: object) =>
    host.call(`POST /cc/v1/conferences/group/${host.uuid}/set`, { operator: host.memid, ...body });
  await groups({ state: 4, mode: 1, group_num: 1 });
  await li.getByText('分组讨论已开始').waitFor();
  await visible(li, '加入').click();
  const room = li.locator('[data-page="/InMeeting"]');
  await room.getByText('讨论组1').waitFor();
  await groups({ state: 1 });
  await li.getByText('主持人已结束了分组讨论').waitFor();
  await visible(li, '返回').click();
  await room.getByText('1000-0001').waitFor();
  host.socket.close();
});

test('on a TV the remote alone does it all', async () => {
  const page = await enter(await visit(4, 'tv'));
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
  const keys = async (...names: string[]) => {
    for (const name of names) await page.keyboard.press(name);
  };
  /** Presses the control that has the focus, once it can be pressed again. */
  const enterKey = async () => {
    await page.waitForTimeout(600);
    await keys('Enter');
  };
  await expect.poll(focused).toBe('工具栏');
  await keys('ArrowDown');
  for (const name of ['麦克风', '摄像头']) {
    expect(await focused()).toBe(name);
    await enterKey();
    await expect.poll(() => isOn(page, name)).toBe('true');
    await keys('ArrowRight');
  }
  await enterKey();
  await expect.poll(focused).toBe('关闭');
  await keys('ArrowDown', 'Enter');
  await expect.poll(() => isOn(page, '共享')).toBe('true');
  await enterKey();
  await visible(page, '停止').waitFor();
  await keys('Enter');
  await expect.poll(() => isOn(page, '共享')).toBe('false');

  await keys('ArrowUp', 'ArrowRight');
  await page.getByRole('listitem').first().waitFor();
  await keys('Enter');
  await visible(page, '麦克风').waitFor({ state: 'detached' });
  const li = await Person.signIn(app, 2);
  await li.join('10000001');
  await li.act('POST chat', { msg_to_type: 1, receiver: '', content: { msg: '开始吧' } });
  await visible(page, /开始吧/).waitFor();
  await keys('Enter');
  await visible(page, '麦克风').waitFor();
  await keys('ArrowDown');
  expect(await focused()).toBe('麦克风');
  await keys('ArrowUp', 'ArrowUp');
  expect(await focused()).toBe('离开');
  li.socket.close();
  await enterKey();
  await visible(page, '离开会议').waitFor();
  await keys('ArrowDown', 'Enter');
  await page.locator('[data-page="/InMeeting"]').waitFor({ state: 'detached' });
});
