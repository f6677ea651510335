import type { Page, Route } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import { Person } from '../service/testing';
import { MeetChatSetType } from '../src/api/records/meeting';
import { useApp } from './support/app';
import { closed, control, fill, join, keys, onPage, open, press, top } from './support/steps';

const app = useApp();

const line = (page: Page) => top(page).getByText(/^发送消息给/);
const written = (page: Page) => top(page).getByPlaceholder('输入消息...').inputValue();
const read = (page: Page) => page.getByRole('log').locator('p').allTextContents();

async function write(page: Page, text: string) {
  await fill(page, '输入消息...', text);
  await press(page, '发送');
}

/** The same, until the service has taken it: what comes next can't overtake it. */
const send = (page: Page, text: string) => Promise.all([page.waitForResponse(/\/chat$/), write(page, text)]);

/** Chooses who gets the next message. */
async function choose(page: Page, name: string) {
  await press(page, /^发送消息给/);
  await onPage(page, '/MeetChatSelect');
  await press(page, name);
  await closed(page, '/MeetChatSelect');
}

test('a text that could not be sent comes back, also while the page is closed', async () => {
  const page = await app.enter(1);
  await open(page, '/MeetingChat');
  const asked = new Promise<Route>((take) => page.route(/\/chat$/, take, { times: 1 }));
  await write(page, '第一句');
  expect(await written(page)).toBe('');
  await press(page, '返回');
  await (await asked).abort();
  await page.getByText('网络请求出错，请稍后重试').waitFor();
  await open(page, '/MeetingChat');
  expect(await written(page)).toBe('第一句');
  await press(page, '发送');
  await expect.poll(() => read(page)).toEqual(['第一句']);
  expect(await written(page)).toBe('');
});

test('private words wait for a choice between two devices, and go to one of them', async () => {
  const page = await app.enter(1);
  const [phone, tv] = await Person.signInAll(app, 2, 2);
  await phone.join('10000001');
  await open(page, '/MeetingChat');
  await choose(page, '李四');
  await fill(page, '输入消息...', '只给你看');
  await tv.join('10000001');
  await press(page, /^发送消息给/);
  await control(page, /^李四 ?\d\d:\d\d加入/)
    .nth(1)
    .waitFor();
  await press(page, '返回');
  await press(page, '发送');
  await page.getByText('对方有多台设备，请重新选择').waitFor();
  expect(await written(page)).toBe('只给你看');
  await press(page, /^发送消息给/);
  await control(page, /^李四/).first().click();
  await closed(page, '/MeetChatSelect');
  await send(page, '只给你看');
  const heard = [phone, tv].map(async (one) => JSON.stringify(await one.pushed()).includes('只给你看'));
  expect((await Promise.all(heard)).sort()).toEqual([false, true]);
});

test("a webinar's chat is opened and fed by the host application, and left by it", async () => {
  const page = await app.signIn(3);
  await open(page, '/LiveMeetChat');
  const call = (method: string, args: unknown) =>
    page.evaluate(([name, given]) => window.host?.call(name, given), [method, args] as const);
  await fill(page, '输入消息...', '各位好');
  expect(await control(page, '发送').isDisabled()).toBe(true);

  const others = [{ frommemid: 'm1', fromusername: '张三', content: '欢迎' }, { frommemid: 'm2' }, 7];
  const who = { memid: 'm3', meetingid: '90000002', username: '王五' };
  await call('initLiveChat', { ...who, liveChatData: JSON.stringify(others) });
  await call('liveChatData', '{');
  await call('changeChatScope', '0');
  await top(page).getByText('聊天功能已被禁用').waitFor();
  await call('changeChatScope', '1');
  await top(page).getByPlaceholder('输入消息...').focus();
  const [sent] = await Promise.all([page.waitForRequest(/livechat/), keys(page, 'Enter')]);
  expect(sent.postDataJSON()).toMatchObject({ content: '各位好', frommemid: 'm3', tomeetingid: '90000002' });
  expect(await (await sent.response())?.json()).toMatchObject({ result: 0 });
  await call('liveChatData', JSON.stringify({ frommemid: 'm3', content: '各位好' }));
  await expect.poll(() => read(page)).toEqual(['欢迎', '[无法显示的消息]', '各位好']);
  expect(await page.getByRole('log').innerText()).toContain('张三');
  await press(page, '返回');
  await closed(page, '/LiveMeetChat');
});

describe('four people in one meeting', () => {
  const { allPrivateChat, allMember, hostOrSpeaker, none } = MeetChatSetType;
  let host: Page;
  let presenter: Page;
  let attendee: Page;
  let waiting: Page;
  /** The creator, who has made 李四 host, and a presenter. */
  let zhang: Person;
  let liu: Person;
  const allow = (chat_priviledge_type: MeetChatSetType) => liu.act('PUT settings', { chat_priviledge_type });

  beforeAll(async () => {
    [zhang, liu] = await Person.signInAll(app, 1, 6);
    for (const person of [zhang, liu]) await person.join('10000001');
    [host, presenter, attendee] = await Promise.all([app.enter(2), app.enter(3), app.enter(4)]);
    const members = await zhang.members();
    const mem = (name: string) => members.find(({ username }) => username === name);
    for (const name of ['王五', '刘洋']) await zhang.act('PUT cohost', { mem: mem(name), action: true });
    await zhang.act('PUT host', { mem: mem('李四') });
    await liu.act('PUT settings', { is_enable_waiting_room: 1 });
    waiting = await app.signIn(5, { device: 'tv' });
    await join(waiting);
    await onPage(waiting, '/WaitingRoom');
    await press(waiting, '聊天');
    for (const page of [host, presenter, attendee]) await open(page, '/MeetingChat');
    return () => {
      for (const { socket } of [zhang, liu]) socket.close();
    };
  });

  test('each reads what is meant for them, whatever attendees may write', async () => {
    await allow(allPrivateChat);
    await send(attendee, '大家好');
    await choose(attendee, '王五(主讲人)');
    await send(attendee, '王五好');
    await choose(presenter, '赵敏');
    await send(presenter, '赵敏好');
    await allow(allMember);
    await expect.poll(() => line(attendee).textContent()).toBe('发送消息给 所有人');
    await send(attendee, '又是大家');
    await allow(hostOrSpeaker);
    await expect.poll(() => line(attendee).textContent()).toBe('发送消息给 李四(主持人) ＞');
    await send(attendee, '只给主持人');
    await allow(none);
    await top(attendee).getByText('聊天功能已被禁用').waitFor();
    await send(presenter, '主讲人不受限');
    await send(waiting, '请让我进来');
    await press(host, '等待室');
    await send(host, '马上');

    const expected: [Page, string[]][] = [
      [presenter, ['大家好', '王五好', '赵敏好', '又是大家', '主讲人不受限']],
      [attendee, ['大家好', '王五好', '赵敏好', '又是大家', '只给主持人', '主讲人不受限']],
      [waiting, ['请让我进来', '马上']],
      [host, ['请让我进来', '马上']],
    ];
    for (const [page, messages] of expected) await expect.poll(() => read(page)).toEqual(messages);
    await press(host, '聊天');
    await expect.poll(() => read(host)).toEqual(['大家好', '又是大家', '只给主持人']);
  });

  test('words for everybody go to the host alone only when pressed again, and so with the next host', async () => {
    await allow(allMember);
    await fill(attendee, '输入消息...', '写给大家的话');
    await allow(hostOrSpeaker);
    await expect.poll(() => line(attendee).textContent()).toBe('发送消息给 李四(主持人) ＞');
    await press(attendee, '发送');
    await attendee.getByText('消息将发送给李四(主持人)，再次点击即可发送').waitFor();
    await press(host, '等待室');
    await zhang.act('PUT grab-host');
    await expect.poll(() => line(attendee).textContent()).toBe('发送消息给 张三(主持人) ＞');
    await press(attendee, '发送');
    expect(await written(attendee)).toBe('写给大家的话');
    await press(attendee, '发送');
    await expect.poll(() => read(attendee)).toContain('写给大家的话');
    expect(JSON.stringify(await zhang.pushed())).toContain('写给大家的话');
    await expect.poll(() => read(host)).toEqual(['大家好', '又是大家', '只给主持人']);
  });
});
