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

/** Joins a room. With `from`, the user moves there from another room. */
const joinRoom = (uuid: string, from?: Meeting, join_type = JoinType.join) => {
  const reply = { conf: { uuid }, join_param: { join_type } };
  if (!from) return joinWith(reply).switcher.room.value!;
  void from.meetingSession.switcher.enter(reply, from.joinOptions);
  return from.meetingSession.switcher.room.value!;
};
const receive = ({ chat }: Meeting, msg: string, msg_to_type = MemType.meeting) =>
  chat.receive([{ msg_to_type, content: { msg } }]);
const shownTexts = ({ chat: { meetingChatList, waitingChatList } }: Meeting) =>
  [meetingChatList, waitingChatList].map((list) => list.value.map(({ content }) => content?.msg).join(' '));

test('keeps the draft and the chat of each room, but clears the chats when the user enters or leaves the waiting room', () => {
  const main = joinRoom('M');
  receive(main, '一');
  receive(main, '等', MemType.waiting);
  receive(main, '致观众', MemType.viewer);
  main.chat.draft.text.value = '没写完';
  const group = joinRoom('G', main);
  receive(group, '二');
  expect(shownTexts(group)).toEqual(['二', '等']);
  const back = joinRoom('M', group);
  receive(back, '三');
  expect([shownTexts(back), shownTexts(joinRoom('G', back))]).toEqual([
    ['一 三', '等'],
    ['二', '等'],
  ]);
  const waitingRoom = joinRoom('M', back, JoinType.waitingRoom);
  receive(waitingRoom, '稍等', MemType.waiting);
  expect(shownTexts(waitingRoom)).toEqual(['', '稍等']);
  const again = joinRoom('M', waitingRoom);
  expect(shownTexts(again)).toEqual(['', '']);
  expect(again.chat.draft.text.value).toBe('没写完');
  again.leaveMeeting();
});

test('recognises messages that the user has sent before rejoining with another member id', () => {
  const first = joinRoom('M');
  const { switcher } = first.meetingSession;
  void switcher.enter({ conf: { uuid: 'M' }, mem: { memid: 'new' } }, first.joinOptions);
  const second = switcher.room.value!;
  const isOwn = ['self', 'new', 'other'].map((sender) => second.chat.isOwn({ sender }));
  expect(isOwn).toEqual([true, true, false]);
  second.leaveMeeting();
});

test('shows a sent message once, whether the push channel returns it at once, late or never', async () => {
  const time = new TestTime();
  AppConfig.api = 'http://localhost';
  vi.stubGlobal('fetch', async () => ({ status: 200, text: async () => '{"result":0}' }));
  const meeting = aMeeting({ conf: { uuid: 'M' } });
  const receiveOwn = (msg: string) =>
    meeting.chat.receive([{ msg_to_type: 1, sender: 'self', receiver: '', content: { msg } }]);
  for (const text of ['一', '二', '三']) void meeting.chat.sendChatMessage(text, MemType.meeting);
  receiveOwn('一');
  await time.advance(3000);
  expect(shownTexts(meeting)[0]).toBe('一');
  await time.advance(1000);
  receiveOwn('二');
  expect(shownTexts(meeting)[0]).toBe('一 二 三');
  receiveOwn('一');
  expect(shownTexts(meeting)[0]).toBe('一 二 三 一');
  // the first '三' was never returned, the second one is
  void meeting.chat.sendChatMessage('三', MemType.meeting);
  receiveOwn('三');
  expect(shownTexts(meeting)[0]).toBe('一 二 三 一 三');
  receiveOwn('三');
  expect(shownTexts(meeting)[0]).toBe('一 二 三 一 三');

  // the service replaces the receiver with the host
  void meeting.chat.waitRoomToHostSendChatMessage('您好');
  meeting.chat.receive([{ msg_to_type: 3, sender: 'self', receiver: 'H', content: { msg: '您好' } }]);
  await time.advance(4000);
  expect(shownTexts(meeting)[1]).toBe('您好');
});

test.each([
  ['rejected without a message', '{"result":5}', [], false, ['操作失败']],
  ['not received', '', [], false, ['网络请求出错，请稍后重试']],
  ['received, but the response is lost', '', ['一'], true, []],
])(
  'tells whether a message was sent if the request was %s',
  async (_, response, returned, isSent, expected) => {
    const time = new TestTime();
    AppConfig.api = 'http://localhost';
    vi.stubGlobal('fetch', async () => ({ status: response ? 200 : 503, text: async () => response }));
    const meeting = aMeeting({ conf: { uuid: 'M' } });
    const notices: string[] = [];
    meeting.events.on('notice', ({ text }) => notices.push(text));
    const sent = meeting.chat.sendChatMessage('一', MemType.meeting);
    await time.advance(1000);
    // another member sends the same text
    meeting.chat.receive([{ msg_to_type: 1, sender: 'B', content: { msg: '一' } }]);
    for (const msg of returned) {
      meeting.chat.receive([{ msg_to_type: 1, sender: 'self', receiver: '', content: { msg } }]);
    }
    await time.advance(3000);
    expect([await sent, notices]).toEqual([isSent, expected]);
    expect(shownTexts(meeting)[0]).toBe(['一', ...returned].join(' '));
  },
);
