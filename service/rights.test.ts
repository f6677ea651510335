import { expect, it } from 'vitest';
import { MeetChatSetType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { chatRefusal, sharesToEnd } from './rights';
import { newMeeting, newMember } from './rooms';

const user = { id: 1, username: '张三', utel: '1' };

// privilege, the role of who starts, whether somebody shares already, and whose share ends
it.each([
  [0, Role.attendee, true, ''],
  [1, Role.attendee, false, 'new'],
  [1, Role.host, true, ''],
  [2, Role.attendee, false, ''],
  [2, Role.attendee, true, 'new'],
  [2, Role.host, true, 'old'],
  [3, Role.attendee, true, 'old'],
])(
  'with the share setting %i, role %i and another share: %s, this one ends: %s',
  (setting, role, shared, ends) => {
    const room = newMeeting(user, '1', { settings: { share_priviledge_type: setting } });
    const member = newMember(user, 'new', { role, share_status: 1 });
    const other = newMember(user, 'old', { share_status: Number(shared) });
    for (const one of [member, other]) room.members.set(one.memid, one);
    expect(
      sharesToEnd(room, member)
        .map(({ username }) => username)
        .join(),
    ).toBe(ends);
  },
);

const { allPrivateChat, allMember, hostOrSpeaker, none } = MeetChatSetType;
const people = {
  host: newMember(user, 'host', { role: Role.host }),
  presenter: newMember(user, 'presenter', { role: Role.coHost }),
  attendee: newMember(user, 'attendee'),
  waiting: newMember(user, 'waiting', { mem_type: MemType.waiting }),
};
type Name = keyof typeof people;

// the privilege, who writes, and to whom they may
it.each<[number | undefined, Name, string]>([
  [allPrivateChat, 'attendee', 'all host presenter attendee'],
  [allMember, 'attendee', 'all'],
  [undefined, 'attendee', 'all'],
  [hostOrSpeaker, 'attendee', 'host presenter'],
  [none, 'attendee', ''],
  [none, 'presenter', 'all host presenter attendee'],
  [none, 'host', 'all host presenter attendee everybodyWaiting'],
  [none, 'waiting', 'everybodyWaiting'],
])('under the chat privilege %s, the %s may write to: %s', (chat_priviledge_type, name, allowed) => {
  const messages = {
    all: { msg_to_type: MemType.meeting },
    host: { msg_to_type: MemType.meeting, receiver: people.host },
    presenter: { msg_to_type: MemType.meeting, receiver: people.presenter },
    attendee: { msg_to_type: MemType.meeting, receiver: people.attendee },
    everybodyWaiting: { msg_to_type: MemType.waiting },
  };
  const may = Object.entries(messages).filter(
    ([, message]) => !chatRefusal({ chat_priviledge_type }, people[name], message),
  );
  expect(may.map(([to]) => to).join(' ')).toBe(allowed);
});
