import { expect, test } from 'vitest';
import { GroupState, MeetChatSetType } from '../../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../../api/records/member';
import { Member } from '../../../meeting/Member';
import { aMeeting } from '../../../meeting/testing';
import { MeetingChatViewModel } from './MeetingChatViewModel';
import { newestDeviceFirst } from './newestDeviceFirst';
import { trackReceivers } from './trackReceivers';

const LI = { memid: 'li', username: '李四' };

/** The chat of a user with this role, in a meeting with 李四. */
function open(role: Role, args?: { switchIndex?: 1 }, chat_priviledge_type = MeetChatSetType.allPrivateChat) {
  const meeting = aMeeting({ conf: { uuid: 'U', settings: { chat_priviledge_type } } });
  const { members } = meeting;
  members.reload([{ memid: 'self', role }, LI]);
  const li = members.getMemberModel('li');
  trackReceivers(meeting, meeting.signal);
  return { meeting, members, li, model: new MeetingChatViewModel(meeting, args) };
}

test('blocks messages to the host while the meeting has none', () => {
  const { model, members } = open(Role.attendee, {}, MeetChatSetType.hostOrSpeaker);
  expect(model.receiver.value).toMatchObject({
    name: '主持人',
    blockedReason: expect.stringContaining('不在'),
  });
  members.update([{ ...LI, role: Role.host }]);
  expect(model.receiver.value).toEqual({ id: 'li', name: '李四(主持人)', isPrivate: true });
});

test('sends no private message to a member who has left the meeting', () => {
  const { meeting, members, li } = open(Role.attendee);
  const model = new MeetingChatViewModel(meeting, { sendToModel: li });
  expect(model.receiver.value.blockedReason).toBeUndefined();
  members.remove(['li']);
  members.add([{ memid: 'another guest' }]);
  meeting.waitingRoom.add([LI]);
  expect(model.receiver.value).toMatchObject({ id: 'li', blockedReason: '李四不在会议中' });
});

const HAS_LEFT = expect.stringContaining('刘洋不在');
const HAS_SEVERAL_DEVICES = '对方有多台设备，请重新选择';

// Each step lists the devices that a user has in the room. After the first step, `phone` is selected as the receiver.
test.each([
  [['phone', ''], HAS_LEFT],
  [['phone', '', 'again'], 'again'],
  [['phone', '', 'again', '', 'once more'], 'once more'],
  [['phone,tv', 'phone'], 'phone'],
  [['phone,tv', '', 'phone'], 'phone'],
  [['phone', 'phone,call', 'call'], HAS_LEFT],
  [['phone', 'phone,tv'], HAS_SEVERAL_DEVICES],
  [['phone', 'phone,tv', 'tv'], HAS_SEVERAL_DEVICES],
  [['phone', 'phone,tv', ''], HAS_LEFT],
  [['phone', 'phone,tv', '', 'again'], HAS_SEVERAL_DEVICES],
  [['phone', 'tv'], HAS_SEVERAL_DEVICES],
  [['phone,tv', 'tv'], HAS_SEVERAL_DEVICES],
  [['phone,tv', '', 'tv'], HAS_SEVERAL_DEVICES],
  [['phone', '', 'again,tv'], HAS_SEVERAL_DEVICES],
  [['', 'tv'], HAS_SEVERAL_DEVICES],
])(
  'sends a private message only to the selected device, also after it has rejoined: %j',
  (steps, expected) => {
    const deviceOf = (memid: string) => ({
      memid,
      userid: '6',
      username: '刘洋',
      mem_device_type: memid === 'call' ? DeviceType.phone : DeviceType.application,
    });
    for (const room of [MemType.meeting, MemType.waiting] as const) {
      const { meeting, model } = open(Role.host, room === MemType.waiting ? { switchIndex: 1 } : {});
      const list = room === MemType.waiting ? meeting.waitingRoom : meeting.members;
      for (const [index, devices] of steps.entries()) {
        list.reload([
          { memid: 'self', role: Role.host },
          ...devices.split(',').filter(Boolean).map(deviceOf),
        ]);
        if (!index) meeting.chat.selectReceiver(room, new Member(deviceOf('phone')));
      }
      const { blockedReason, id } = model.receiver.value;
      expect(blockedReason ?? (model.address.value.receiver as Member).memid).toEqual(expected);
      expect(id).toBe('6');
    }
  },
);

test('shows the chat with an empty waiting room to a host until they lose that role', () => {
  const { meeting, members, model } = open(Role.host, { switchIndex: 1 });
  const seen = () => [model.haveSwitch.value, model.address.value.room, model.receiver.value.blockedReason];
  meeting.waitingRoom.add([{ memid: 'wang' }]);
  expect(seen()).toEqual([true, MemType.waiting, undefined]);
  meeting.waitingRoom.remove(['wang']);
  expect(seen()).toEqual([true, MemType.waiting, '等待室中没有人']);
  members.update([{ memid: 'self', role: Role.coHost }]);
  expect(seen()).toEqual([false, MemType.meeting, undefined]);
});

test('a host in a group can answer messages from the waiting room', () => {
  const { meeting, model } = open(Role.host);
  meeting.waitingRoom.add([LI]);
  const question = { msg_to_type: MemType.waiting, sender: 'li', content: { msg: '可以进来吗' } };
  meeting.chat.receive([question]);
  meeting.waitingRoom.remove(['li']);
  expect(model.haveSwitch.value).toBe(false);
  meeting.changeInfo({ conf_type: 5 });
  expect(model.haveSwitch.value).toBe(true);
  model.switchIndex.value = 1;
  meeting.chat.selectReceiver(MemType.waiting, new Member(LI));
  expect(model.receiver.value).toMatchObject({ name: '李四', blockedReason: undefined });
});

test('keeps the receiver of private messages while they are in the meeting', () => {
  const { meeting, members, li } = open(Role.attendee);
  const openedWith = (args?: { sendToModel?: Member }) =>
    new MeetingChatViewModel(meeting, args).receiver.value.name;
  openedWith({ sendToModel: li });
  expect(openedWith()).toBe('李四');
  members.remove(['li']);
  meeting.changeInfo({ group: { state: GroupState.ended } });
  expect(openedWith()).toBe('李四'); // they may not have returned from their group yet
  meeting.changeInfo({ group: { state: GroupState.none } });
  expect(openedWith()).toBe('所有人');
  members.add([LI]);
  expect(openedWith()).toBe('李四');
  members.remove(['li']);
  void new MeetingChatViewModel(meeting).sendMessage('大家好');
  members.add([LI]);
  expect(openedWith()).toBe('所有人');
});

test.each([
  ['everyone', 'U', '所有人'],
  ['a member who has left', 'li', '李四'],
])('after the chat was reopened, a draft for %s has the same receiver', (_, receiver, name) => {
  const { meeting, members, li } = open(Role.attendee);
  meeting.chat.selectReceiver(MemType.meeting, li);
  members.remove(['li']);
  meeting.chat.draft.text.value = '你好';
  meeting.chat.draft.writtenFor(receiver);
  expect(new MeetingChatViewModel(meeting).receiver.value).toMatchObject({ id: receiver, name });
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
  expect([...sorted.usersWithSeveralDevices]).toEqual(['6']);
});
