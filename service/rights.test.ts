import { expect, it } from 'vitest';
import { Role } from '../src/api/records/member';
import { sharesToEnd } from './rights';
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
