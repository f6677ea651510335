import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { useApp } from './support/app';
import { control, fill, onPage, pages, press, top } from './support/steps';

const app = useApp();
const NUMBER = '10000001';

const crowd = (people: number, more: object = {}) =>
  app.dev('crowd', { confid: NUMBER, people, still: true, ...more });

/** What the sheet offers of a member, in its order. */
async function offered(page: Page, member: RegExp): Promise<string> {
  await press(page, member);
  await onPage(page, '/MeetingMemberHandle');
  return (await top(page).getByRole('button').allTextContents()).join(' ').trim();
}

/** Opens a member's sheet and presses something there. */
async function choose(page: Page, member: RegExp, action: string) {
  await press(page, member);
  await press(page, action);
}

const sees = (page: Page, member: string | RegExp) => control(page, member).waitFor();

test('what the host decides, everybody sees', async () => {
  const zhang = await app.enter(1, { device: 'pad' });
  const li = await app.enter(2);
  for (const page of [zhang, li]) await press(page, '参会人');

  await choose(li, /^李四/, '举手');
  await fill(li, '10个文字以内', '有问题');
  await press(li, '举手');
  await press(zhang, '举手（1）');
  await sees(zhang, /^李四.*有问题/);
  await press(zhang, '全体手放下');
  await zhang.getByText('暂无参会人举手✋').waitFor();
  await press(zhang, '互动（2）');

  await choose(zhang, /^李四/, '改名');
  await fill(zhang, '新的名称', '小李');
  await press(zhang, '确认');
  await sees(li, /^小李.*我/);
  expect(await offered(li, /^张三/)).toBe('锁定视频 置顶 聊天');
  await choose(zhang, /^小李/, '设为主讲人');
  await expect.poll(() => top(li).getByRole('button').allTextContents()).toContain('锁定视频');
  await li.goBack();
  await control(li, '举手（0）').waitFor();

  await crowd(2, { cameras: 1, waiting: 1 });
  await sees(li, '全部准入');
  await press(li, '全部准入');
  await control(zhang, '互动（5）').waitFor();
  await choose(zhang, /视频已开/, '设为焦点视频');
  await sees(li, /焦点视频/);
  await choose(zhang, /焦点视频/, '移至等待室');
  await sees(li, '准入');
  await press(zhang, '全体静音');
  await press(zhang, '全体静音');

  await choose(zhang, /^小李/, '移除');
  await press(zhang, '移除');
  await li.getByText('主持人将您移出会议').waitFor();
  await onPage(li, '/bottomTabbar');
  expect((await pages(zhang)).pop()).toBe('/InMeeting');
});
