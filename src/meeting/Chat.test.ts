import { afterEach, expect, test, vi } from 'vitest';
import { JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import type { Meeting } from './Meeting';
import { aMeeting, joinWith } from './testing';

afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

const goTo = (uuid: string, from?: Meeting, join_type = JoinType.join) => {
  const reply = { conf: { uuid }, join_param: { join_type } };
  if (!from) return joinWith(reply).switcher.room.value!;
  void from.meetingSession.switcher.enter(reply, from.joinOptions);
  return from.meetingSession.switcher.room.value!;
};
const say = ({ chat }: Meeting, msg: string, msg_to_type = MemType.meeting) =>
  chat.receive([{ msg_to_type, content: { msg } }]);
const read = ({ chat: { meetingChatList, waitingChatList } }: Meeting) =>
  [meetingChatList, waitingChatList].map((list) => list.value.map(({ content }) => content?.msg).join(' '));

test('each room has its chat, which is there again on the return; nothing read passes the door, unlike a draft', () => {
  const main = goTo('M');
  say(main, '一');
  say(main, '等', MemType.waiting);
  say(main, '致观众', MemType.viewer);
  main.chat.draft.text.value = '没写完';
  const group = goTo('G', main);
  say(group, '二');
  expect(read(group)).toEqual(['二', '等']);
  const back = goTo('M', group);
  say(back, '三');
  expect([read(back), read(goTo('G', back))]).toEqual([
    ['一 三', '等'],
    ['二', '等'],
  ]);
  const outside = goTo('M', back, JoinType.waitingRoom);
  say(outside, '稍等', MemType.waiting);
  expect(read(outside)).toEqual(['', '稍等']);
  const again = goTo('M', outside);
  expect(read(again)).toEqual(['', '']);
  expect(again.chat.draft.text.value).toBe('没写完');
  again.leaveMeeting();
});

test('a sent message is shown once, whether it comes back at once, late or never', async () => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  vi.stubGlobal('fetch', async () => ({ status: 200, text: async () => '{"result":0}' }));
  const meeting = aMeeting({ conf: { uuid: 'M' } });
  const comesBack = (msg: string) =>
    meeting.chat.receive([{ msg_to_type: 1, sender: 'self', receiver: '', content: { msg } }]);
  for (const text of ['一', '二', '三']) void meeting.chat.sendChatMessage(text, MemType.meeting);
  comesBack('一');
  await time.advance(3000);
  expect(read(meeting)[0]).toBe('一');
  await time.advance(1000);
  comesBack('二');
  expect(read(meeting)[0]).toBe('一 二 三');
  comesBack('一');
  expect(read(meeting)[0]).toBe('一 二 三 一');
  // '三' has never come back; said again it does, and is there at once
  void meeting.chat.sendChatMessage('三', MemType.meeting);
  comesBack('三');
  expect(read(meeting)[0]).toBe('一 二 三 一 三');
  comesBack('三');
  expect(read(meeting)[0]).toBe('一 二 三 一 三');

  // the service knows who the host is
  void meeting.chat.waitRoomToHostSendChatMessage('您好');
  meeting.chat.receive([{ msg_to_type: 3, sender: 'self', receiver: 'H', content: { msg: '您好' } }]);
  await time.advance(4000);
  expect(read(meeting)[1]).toBe('您好');
});

test.each([
  ['refused without a word', '{"result":5}', [], false, ['操作失败']],
  ['lost', '', [], false, ['网络请求出错，请稍后重试']],
  ['lost on the way back', '', ['一'], true, []],
])('whether a message was sent, when the answer is %s', async (_, answer, comesBack, isSent, notices) => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  vi.stubGlobal('fetch', async () => ({ status: answer ? 200 : 503, text: async () => answer }));
  const meeting = aMeeting({ conf: { uuid: 'M' } });
  const told: string[] = [];
  meeting.events.on('notice', ({ text }) => told.push(text));
  const sent = meeting.chat.sendChatMessage('一', MemType.meeting);
  await time.advance(1000);
  // somebody else says the same
  meeting.chat.receive([{ msg_to_type: 1, sender: 'B', content: { msg: '一' } }]);
  for (const msg of comesBack) {
    meeting.chat.receive([{ msg_to_type: 1, sender: 'self', receiver: '', content: { msg } }]);
  }
  await time.advance(3000);
  expect([await sent, told]).toEqual([isSent, notices]);
  expect(read(meeting)[0]).toBe(['一', ...comesBack].join(' '));
});
