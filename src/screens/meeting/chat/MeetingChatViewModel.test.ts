import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../../api/records/member';
import { Member } from '../../../meeting/Member';
import { aMeeting } from '../../../meeting/testing';
import { MeetingChatViewModel } from './MeetingChatViewModel';
import { newestDeviceFirst } from './newestDeviceFirst';
import { trackReceivers } from './trackReceivers';

const LI = { memid: 'li', username: '李四' };

/** The chat of somebody with this role, in a meeting with 李四. */
function open(role: Role, args?: { switchIndex?: 1 }, chat_priviledge_type = MeetChatSetType.allPrivateChat) {
  const meeting = aMeeting({ conf: { uuid: 'U', settings: { chat_priviledge_type } } });
  const { members } = meeting;
  members.reload([{ memid: 'self', role }, LI]);
  const li = members.getMemberModel('li');
  trackReceivers(meeting, meeting.signal);
  return { meeting, members, li, model: new MeetingChatViewModel(meeting, args) };
}

test('without the host nobody gets what is for the host', () => {
  const { model, members } = open(Role.attendee, {}, MeetChatSetType.hostOrSpeaker);
  expect(model.receiver.value).toMatchObject({ name: '主持人', refusal: expect.stringContaining('不在') });
  members.update([{ ...LI, role: Role.host }]);
  expect(model.receiver.value).toEqual({ id: 'li', name: '李四(主持人)', isAlone: true });
});

test('who has left the room gets nothing any more, and nobody else gets it', () => {
  const { meeting, members, li } = open(Role.attendee);
  const model = new MeetingChatViewModel(meeting, { sendToModel: li });
  expect(model.receiver.value.refusal).toBeUndefined();
  members.remove(['li']);
  members.add([{ memid: 'another guest' }]);
  meeting.waitingRoom.add([LI]);
  expect(model.receiver.value).toMatchObject({ id: 'li', refusal: '李四不在会议中' });
});

const AWAY = expect.stringContaining('刘洋不在');
const UNCLEAR = '对方有多台设备，请重新选择';

// the devices of one person that are there, one moment after the other; in the first one the phone is chosen
test.each([
  [['phone', ''], AWAY],
  [['phone', '', 'again'], 'again'],
  [['phone', '', 'again', '', 'once more'], 'once more'],
  [['phone,tv', 'phone'], 'phone'],
  [['phone,tv', '', 'phone'], 'phone'],
  [['phone', 'phone,call', 'call'], AWAY],
  [['phone', 'phone,tv'], UNCLEAR],
  [['phone', 'phone,tv', 'tv'], UNCLEAR],
  [['phone', 'phone,tv', ''], AWAY],
  [['phone', 'phone,tv', '', 'again'], UNCLEAR],
  [['phone', 'tv'], UNCLEAR],
  [['phone,tv', 'tv'], UNCLEAR],
  [['phone,tv', '', 'tv'], UNCLEAR],
  [['phone', '', 'again,tv'], UNCLEAR],
  [['', 'tv'], UNCLEAR],
])(
  'words for a phone go to no other device than the one that it has come back as: %j',
  (moments, expected) => {
    const deviceOf = (memid: string) => ({
      memid,
      userid: '6',
      username: '刘洋',
      mem_device_type: memid === 'call' ? DeviceType.phone : DeviceType.application,
    });
    for (const room of [MemType.meeting, MemType.waiting] as const) {
      const { meeting, model } = open(Role.host, room === MemType.waiting ? { switchIndex: 1 } : {});
      const list = room === MemType.waiting ? meeting.waitingRoom : meeting.members;
      for (const [index, there] of moments.entries()) {
        list.reload([{ memid: 'self', role: Role.host }, ...there.split(',').filter(Boolean).map(deviceOf)]);
        if (!index) meeting.chat.selectedReceivers.value = { [room]: new Member(deviceOf('phone')) };
      }
      const { refusal, id } = model.receiver.value;
      expect(refusal ?? (model.address.value.receiver as Member).memid).toEqual(expected);
      expect(id).toBe('6');
    }
  },
);

test('the host stays in the chat with the waiting room when it has emptied, who is host no more does not', () => {
  const { meeting, members, model } = open(Role.host, { switchIndex: 1 });
  const seen = () => [model.haveSwitch.value, model.address.value.room, model.receiver.value.refusal];
  meeting.waitingRoom.add([{ memid: 'wang' }]);
  expect(seen()).toEqual([true, MemType.waiting, undefined]);
  meeting.waitingRoom.remove(['wang']);
  expect(seen()).toEqual([true, MemType.waiting, '等待室中没有人']);
  members.update([{ memid: 'self', role: Role.coHost }]);
  expect(seen()).toEqual([false, MemType.meeting, undefined]);
});

test('a host in a group keeps the chat with whoever has written from the waiting room, and can answer', () => {
  const { meeting, model } = open(Role.host);
  meeting.waitingRoom.add([LI]);
  const question = { msg_to_type: MemType.waiting, sender: 'li', content: { msg: '可以进来吗' } };
  meeting.chat.receive([question]);
  meeting.waitingRoom.remove(['li']);
  expect(model.haveSwitch.value).toBe(false);
  meeting.changeInfo({ conf_type: 5 });
  expect(model.haveSwitch.value).toBe(true);
  model.switchIndex.value = 1;
  meeting.chat.selectedReceivers.value = { [MemType.waiting]: new Member(LI) };
  expect(model.receiver.value).toMatchObject({ name: '李四', refusal: undefined });
});

test('keeps the receiver of private messages while they are in the meeting', () => {
  const { meeting, members, li } = open(Role.attendee);
  const openedWith = (args?: { sendToModel?: Member }) =>
    new MeetingChatViewModel(meeting, args).receiver.value.name;
  openedWith({ sendToModel: li });
  expect(openedWith()).toBe('李四');
  members.remove(['li']);
  expect(openedWith()).toBe('所有人');
});

test('sorts the devices of one user by the time when they joined, the newest first', () => {
  const device = (memid: string, userid: string, join_time: number) =>
    new Member({ memid, userid, join_time });
  const members = [
    device('old', '6', 100),
    device('li', '2', 50),
    device('new', '6', 200),
    new Member({ memid: 'guest' }),
  ];
  const sorted = newestDeviceFirst(members);
  expect(sorted.members.map(({ memid }) => memid)).toEqual(['new', 'old', 'li', 'guest']);
  expect([...sorted.shared]).toEqual(['6']);
});
