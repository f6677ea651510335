import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../api/records/member';
import { Member } from '../Member';
import { chatTarget, mayWriteTo } from './chat';

const { host, coHost, attendee } = Role;
const { allPrivateChat, allMember, hostOrSpeaker, none } = MeetChatSetType;
const { meeting, waiting } = MemType;

/** The user has chosen 王 in the meeting's chat and 孙 in that of the waiting room. 张 is the host. */
test.each<[Role, MeetChatSetType | undefined, MemType.meeting | MemType.waiting, string]>([
  [attendee, allPrivateChat, meeting, '王 ＞'],
  [attendee, allMember, meeting, 'everybody'],
  [attendee, undefined, meeting, 'everybody'],
  [attendee, hostOrSpeaker, meeting, '张 ＞'],
  [attendee, none, meeting, 'no input'],
  [0 as Role, none, meeting, 'no input'],
  [attendee, allPrivateChat, waiting, '王 ＞'],
  [coHost, allMember, meeting, '王 ＞'],
  [coHost, none, waiting, '王 ＞'],
  [host, none, meeting, '王 ＞'],
  [host, allMember, waiting, '孙 ＞'],
])('role %s with chat_priviledge_type %s writes in chat %s to %s', (role, privilege, room, line) => {
  const chosen = { [meeting]: '王', [waiting]: '孙' };
  const target = chatTarget({ role, privilege, room, chosen, host: '张' });
  const { receiver, canChoose, hasInput } = target;
  expect(hasInput ? `${receiver}${canChoose ? ' ＞' : ''}` : 'no input').toBe(line);
});

test('offers no other receiver while there is no host to write to', () => {
  const target = chatTarget({
    role: attendee,
    privilege: hostOrSpeaker,
    room: meeting,
    chosen: {},
    host: undefined,
  });
  expect(target).toMatchObject({ receiver: undefined, hasInput: true, canChoose: false });
});

test.each<[Role, MeetChatSetType, string]>([
  [attendee, allPrivateChat, 'host presenter attendee'],
  [attendee, allMember, ''],
  [attendee, hostOrSpeaker, 'host'],
  [attendee, none, ''],
  [coHost, none, 'host presenter attendee'],
  [host, none, 'host presenter attendee'],
])('role %s with chat_priviledge_type %s may write private messages to: %s', (role, privilege, allowed) => {
  const members = [
    new Member({ memid: 'host', role: host }),
    new Member({ memid: 'presenter', role: coHost }),
    new Member({ memid: 'attendee' }),
    new Member({ memid: 'phone', mem_device_type: DeviceType.phone }),
    new Member({ memid: 'self', role }, true),
  ];
  const receivers = members.filter((member) => mayWriteTo({ role, privilege }, member));
  expect(receivers.map(({ memid }) => memid).join(' ')).toBe(allowed);
});
