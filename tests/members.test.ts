import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { control, fill, focused, keys, pages, press, top } from './support/steps';

const app = useApp();

const crowd = (people: number, more: object = {}) =>
  app.dev('crowd', { confid: '10000001', people, still: true, ...more });

/** Opens a member's sheet and chooses an action. */
async function choose(page: Page, member: RegExp, action: string) {
  await press(page, member);
  await press(page, action);
}

const seesMember = (page: Page, member: string | RegExp) => control(page, member).waitFor();

test('all members see what the host changes', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  for (const page of [zhang, li]) await press(page, '参会人');

  await choose(li, /^李四/, '举手');
  await fill(li, '10个文字以内', '有问题');
  await press(li, '举手');
  await press(zhang, '举手（1）');
  await seesMember(zhang, /^李四.*有问题/);
  await press(zhang, '全体手放下');
  await zhang.getByText('暂无参会人举手✋').waitFor();
  await press(zhang, '互动（2）');

  const reject = (route: Route) => route.fulfill({ json: { result: 1, msg: '名称不可用' } });
  await zhang.route(/names$/, reject, { times: 1 });
  await choose(zhang, /^李四/, '改名');
  await fill(zhang, '新的名称', '小李');
  await press(zhang, '确认');
  await zhang.getByText('名称不可用').waitFor();
  await press(zhang, '确认');
  await seesMember(li, /^小李.*我/);
  await choose(zhang, /^小李/, '设为主讲人');
  await seesMember(li, '举手（0）');

  await crowd(2, { cameras: 1, waiting: 1 });
  await press(li, '全部准入');
  await seesMember(zhang, '互动（5）');
  await choose(zhang, /视频已开/, '设为焦点视频');
  await choose(li, /焦点视频/, '移至等待室');
  await seesMember(zhang, '准入');
  await press(li, '全体静音');
  await press(li, '全体静音');
  await expect.poll(() => control(zhang, /麦克风已开/).count()).toBe(0);

  await choose(zhang, /^小李/, '移除');
  await press(zhang, '移除');
  await li.getByText('主持人将您移出会议').waitFor();
  expect((await pages(zhang)).pop()).toBe('/InMeeting');
  const again = await Person.signIn(app, 2);
  expect(await again.join('10000001')).toMatchObject({ result: 0 });
});

test('shows a busy indicator while members are admitted, and keeps the card if the service rejects that', async () => {
  const li = await Person.signIn(app, 2);
  const zhang = await app.enter(1);
  await li.join('10000001');
  await crowd(1, { waiting: 2 });
  const path = `/cc/v1/conferences/${li.uuid}/transfer-room`;
  await app.dev('reply', { path, body: { result: 500, msg: '等待室繁忙' } });
  const heldRequest = new Promise<Route>((hold) => void zhang.route(`**${path}`, hold, { times: 1 }));
  await press(zhang, '准入');
  await zhang.getByText('请求中...').waitFor();
  await (await heldRequest).continue();
  await zhang.getByText(/等待室繁忙/).waitFor();
  await press(zhang, '准入');
  await expect.poll(() => zhang.getByText('准入', { exact: true }).count()).toBe(0);
});

test('an open action sheet follows changes of roles, and closes when it has no action left', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  await crowd(1, { waiting: 1 });
  const li = await app.enter(2);
  const { memid } = await host.member('李四');
  const readActions = async () => (await top(li).getByRole('button').allTextContents()).join(' ').trim();

  await press(li, '参会人');
  await press(li, /^张三/);
  await expect.poll(readActions).toBe('锁定视频 置顶 聊天');
  await host.act('PUT host', { mem: { memid } });
  await expect
    .poll(readActions)
    .toBe('锁定视频 静音 开启视频 置顶 聊天 设为主持人 设为主讲人 改名 移至等待室 移除');
  await press(li, '关闭');

  await top(li).getByRole('listitem').filter({ hasText: '准入' }).getByRole('button').first().click();
  await expect.poll(readActions).toBe('准入 移除');
  await host.act('PUT grab-host');
  await expect.poll(() => pages(li)).not.toContain('/MeetingMemberHandle');
  await top(li).getByText('参会人(3)').waitFor();
  expect(await control(li, '准入').count()).toBe(0);
});

test('a user who becomes host while leaving sees no other buttons under the finger', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await app.enter(2);
  await press(li, '离开');
  await control(li, '离开会议').waitFor();
  await host.act('PUT host', { mem: { memid: (await host.member('李四')).memid } });
  await li.getByText('李四已成为主持人').waitFor();
  expect(await top(li).getByRole('button').allTextContents()).toEqual(['', '离开会议']);
});

test('on a TV, finds a member, pins them and returns to the list', async () => {
  await crowd(300);
  const wang = await app.enter(3, { device: 'tv' });
  await press(wang, '参会人');
  await expect.poll(() => focused(wang)).toMatch(/^王五/);
  await keys(wang, 'ArrowUp', 'ArrowRight', 'Enter');
  await fill(wang, '输入参会人名称', '室');
  await keys(wang, 'ArrowDown', 'Enter');
  await expect.poll(() => focused(wang)).toBe('关闭');
  await keys(wang, 'ArrowDown', 'ArrowDown', 'Enter');
  await expect.poll(() => top(wang).getByRole('listitem').first().textContent()).toMatch(/室/);
});
