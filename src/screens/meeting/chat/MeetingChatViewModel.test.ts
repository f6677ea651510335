import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../../api/records/member';
import { Member } from '../../../meeting/Member';
import { aMeeting } from '../../../meeting/testing';
import { MeetingChatViewModel } from './MeetingChatViewModel';

const LI = { memid: 'li', username: '李四' };

/** The chat of somebody with this role, in a meeting with 李四. */
function open(role: Role, args?: { switchIndex?: 1 }, chat_priviledge_type = MeetChatSetType.allPrivateChat) {
  const meeting = aMeeting({ conf: { uuid: 'U', settings: { chat_priviledge_type } } });
  const { members } = meeting;
  members.reload([{ memid: 'self', role }, LI]);
  const li = members.getMemberModel('li');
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

test('who has come back is written to as before, inside and at the door, but not on a phone', () => {
  const user = { userid: '6', username: '刘洋' };
  const { meeting, members, model } = open(Role.host);
  const visit = (memid: string) => new Member({ memid, ...user });
  meeting.chat.chosen.value = { [MemType.meeting]: visit('first'), [MemType.waiting]: visit('first') };
  const seen = () => [(model.address.value.receiver as Member).memid, model.receiver.value.refusal];
  expect(seen()).toEqual(['first', '刘洋不在会议中']);
  members.add([{ memid: 'called', mem_device_type: DeviceType.phone, ...user }]);
  expect(seen()).toEqual(['first', '刘洋不在会议中']);
  members.add([{ memid: 'second', ...user }]);
  expect(seen()).toEqual(['second', undefined]);
  expect(model.receiver.value.id).toBe('6');
  model.switchIndex.value = 1;
  meeting.waitingRoom.add([{ memid: 'third', ...user }]);
  expect(seen()).toEqual(['third', undefined]);
});

test('who has joined again gets what is written although the lost device still stands there, and two devices stay two', () => {
  const { meeting, members } = open(Role.host);
  const join = (memid: string, userid?: string) => members.add([{ memid, userid, username: '刘洋' }])[0];
  const [phone, guest] = [join('phone', '6'), join('guest')];
  join('pad', '6');
  const writeTo = (sendToModel?: Member) => {
    const { address } = new MeetingChatViewModel(meeting, { sendToModel });
    return () => (address.value.receiver as Member).memid;
  };
  const toGuest = writeTo(guest);
  join('other guest');
  expect(toGuest()).toBe('guest');
  const receiver = writeTo(phone);
  expect(receiver()).toBe('phone');
  join('tv', '6');
  expect(receiver()).toBe('tv');
  expect(writeTo(phone)()).toBe('phone');
});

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
  meeting.chat.chosen.value = { [MemType.waiting]: new Member(LI) };
  expect(model.receiver.value).toMatchObject({ name: '李四', refusal: undefined });
});
