import type { Page, Route } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import { Person } from '../service/testing';
import { MeetChatSetType } from '../src/api/records/meeting';
import { useApp } from './support/app';
import { closed, control, fill, join, keys, onPage, open, press, top } from './support/steps';

const app = useApp();

const receiverLine = (page: Page) => top(page).getByText(/^发送消息给/);
const draft = (page: Page) => top(page).getByPlaceholder('输入消息...').inputValue();
const read = (page: Page) => page.getByRole('log').locator('p').allTextContents();

async function write(page: Page, text: string) {
  await fill(page, '输入消息...', text);
  await press(page, '发送');
}

/** Writes a message and waits for the response, so that the next message can't overtake it. */
const send = (page: Page, text: string) => Promise.all([page.waitForResponse(/\/chat$/), write(page, text)]);

/** Chooses the receiver of the next message. */
async function choose(page: Page, name: string) {
  await press(page, /^发送消息给/);
  await onPage(page, '/MeetChatSelect');
  await press(page, name);
  await closed(page, '/MeetChatSelect');
}

test('restores a message that could not be sent, also if the page was closed meanwhile', async () => {
  const page = await app.enter(1);
  await open(page, '/MeetingChat');
  const heldRequest = new Promise<Route>((take) => page.route(/\/chat$/, take, { times: 1 }));
  await write(page, '第一句');
  expect(await draft(page)).toBe('');
  await press(page, '返回');
  await (await heldRequest).abort();
  await page.getByText('网络请求出错，请稍后重试').waitFor();
  await open(page, '/MeetingChat');
  expect(await draft(page)).toBe('第一句');
  await press(page, '发送');
  await expect.poll(() => read(page)).toEqual(['第一句']);
  expect(await draft(page)).toBe('');
});

test('asks which of two devices gets a private message', async () => {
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
  expect(await draft(page)).toBe('只给你看');
  await press(page, /^发送消息给/);
  await control(page, /^李四/).first().click();
  await closed(page, '/MeetChatSelect');
  await send(page, '只给你看');
  const received = [phone, tv].map(async (one) => JSON.stringify(await one.pushed()).includes('只给你看'));
  expect((await Promise.all(received)).sort()).toEqual([false, true]);
});

test("the host app opens a webinar's chat and delivers its messages", async () => {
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

describe('with members of all roles', () => {
  const { allPrivateChat, allMember, hostOrSpeaker, none } = MeetChatSetType;
  let host: Page;
  let coHost: Page;
  let attendee: Page;
  let waiting: Page;
  /** Created the meeting, and then made 李四 host. */
  let zhang: Person;
  /** A co-host who changes the settings. */
  let liu: Person;
  const allow = (chat_priviledge_type: MeetChatSetType) => liu.act('PUT settings', { chat_priviledge_type });

  beforeAll(async () => {
    [zhang, liu] = await Person.signInAll(app, 1, 6);
    for (const person of [zhang, liu]) await person.join('10000001');
    [host, coHost, attendee] = await Promise.all([app.enter(2), app.enter(3), app.enter(4)]);
    const members = await zhang.members();
    const mem = (name: string) => members.find(({ username }) => username === name);
    for (const name of ['王五', '刘洋']) await zhang.act('PUT cohost', { mem: mem(name), action: 1 });
    await zhang.act('PUT host', { mem: mem('李四') });
    await liu.act('PUT settings', { is_enable_waiting_room: 1 });
    waiting = await app.signIn(5, { device: 'tv' });
    await join(waiting);
    await onPage(waiting, '/WaitingRoom');
    await press(waiting, '聊天');
    for (const page of [host, coHost, attendee]) await open(page, '/MeetingChat');
    return () => {
      for (const { socket } of [zhang, liu]) socket.close();
    };
  });

  test('delivers messages to their receivers only, for each chat scope', async () => {
    await allow(allPrivateChat);
    await send(attendee, '大家好');
    await choose(attendee, '王五(主讲人)');
    await send(attendee, '王五好');
    await choose(coHost, '赵敏');
    await send(coHost, '赵敏好');
    await allow(allMember);
    await expect.poll(() => receiverLine(attendee).textContent()).toBe('发送消息给 所有人');
    await send(attendee, '又是大家');
    await allow(hostOrSpeaker);
    await expect.poll(() => receiverLine(attendee).textContent()).toBe('发送消息给 李四(主持人) ＞');
    await send(attendee, '只给主持人');
    await allow(none);
    await top(attendee).getByText('聊天功能已被禁用').waitFor();
    await send(coHost, '主讲人不受限');
    await send(waiting, '请让我进来');
    await press(host, '等待室');
    await send(host, '马上');

    const expected: [Page, string[]][] = [
      [coHost, ['大家好', '王五好', '赵敏好', '又是大家', '主讲人不受限']],
      [attendee, ['大家好', '王五好', '赵敏好', '又是大家', '只给主持人', '主讲人不受限']],
      [waiting, ['请让我进来', '马上']],
      [host, ['请让我进来', '马上']],
    ];
    for (const [page, messages] of expected) await expect.poll(() => read(page)).toEqual(messages);
    await press(host, '聊天');
    await expect.poll(() => read(host)).toEqual(['大家好', '又是大家', '只给主持人']);
  });

  test('asks for confirmation if the receiver changes from everyone to the host, or to another host', async () => {
    await allow(allMember);
    await fill(attendee, '输入消息...', '写给大家的话');
    await allow(hostOrSpeaker);
    await expect.poll(() => receiverLine(attendee).textContent()).toBe('发送消息给 李四(主持人) ＞');
    await press(attendee, '发送');
    await attendee.getByText('消息将发送给李四(主持人)，再次点击即可发送').waitFor();
    await press(host, '等待室');
    await zhang.act('PUT grab-host');
    await expect.poll(() => receiverLine(attendee).textContent()).toBe('发送消息给 张三(主持人) ＞');
    await press(attendee, '发送');
    expect(await draft(attendee)).toBe('写给大家的话');
    await press(attendee, '发送');
    await expect.poll(() => read(attendee)).toContain('写给大家的话');
    expect(JSON.stringify(await zhang.pushed())).toContain('写给大家的话');
    await expect.poll(() => read(host)).toEqual(['大家好', '又是大家', '只给主持人']);
  });
});
