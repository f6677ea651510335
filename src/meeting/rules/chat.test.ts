import { expect, test } from 'vitest';
import { MeetChatSetType } from '../../api/records/meeting';
import { DeviceType, MemType, Role } from '../../api/records/member';
import { Member } from '../Member';
import { chatTarget, mayWriteTo } from './chat';

const { host, coHost, attendee } = Role;
const { allPrivateChat, allMember, hostOrSpeaker, none } = MeetChatSetType;
const { meeting, waiting } = MemType;

/** 王 was chosen in the meeting, 孙 in the waiting room; the host is 张. */
test.each<[Role, MeetChatSetType | undefined, MemType.meeting | MemType.waiting, string]>([
  [attendee, allPrivateChat, meeting, '王 ＞'],
  [attendee, allMember, meeting, 'everybody'],
  [attendee, undefined, meeting, 'everybody'],
  [attendee, hostOrSpeaker, meeting, '张 ＞'],
  [attendee, none, meeting, 'no input'],
  [attendee, allPrivateChat, waiting, '王 ＞'],
  [coHost, allMember, meeting, '王 ＞'],
  [coHost, none, waiting, '王 ＞'],
  [host, none, meeting, '王 ＞'],
  [host, allMember, waiting, '孙 ＞'],
])('role %s under privilege %s in the chat of %s writes to: %s', (role, privilege, room, line) => {
  const chosen = { [meeting]: '王', [waiting]: '孙' };
  const address = chatTarget({ role, privilege, room, chosen, host: '张' });
  const { receiver, canChoose, hasInput } = address;
  expect(hasInput ? `${receiver}${canChoose ? ' ＞' : ''}` : 'no input').toBe(line);
});

test('words for the host go to nobody else while there is none', () => {
  const address = chatTarget({
    role: attendee,
    privilege: hostOrSpeaker,
    room: meeting,
    chosen: {},
    host: undefined,
  });
  expect(address).toMatchObject({ receiver: undefined, hasInput: true, canChoose: false });
});

test.each<[Role, MeetChatSetType, string]>([
  [attendee, allPrivateChat, 'host presenter attendee'],
  [attendee, allMember, ''],
  [attendee, hostOrSpeaker, 'host'],
  [attendee, none, ''],
  [coHost, none, 'host presenter attendee'],
  [host, none, 'host presenter attendee'],
])('role %s under privilege %s may write alone to: %s', (role, privilege, allowed) => {
  const people = [
    new Member({ memid: 'host', role: host }),
    new Member({ memid: 'presenter', role: coHost }),
    new Member({ memid: 'attendee' }),
    new Member({ memid: 'phone', mem_device_type: DeviceType.phone }),
    new Member({ memid: 'self', role }, true),
  ];
  const those = people.filter((member) => mayWriteTo({ role, privilege }, member));
  expect(those.map(({ memid }) => memid).join(' ')).toBe(allowed);
});
