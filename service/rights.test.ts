/*
 * Checks the rules for sharing, chatting and drawing by calling the functions directly with
 * members and meetings built in memory, so no service runs. Most cases are rows of tables, where
 * each row names the members and the expected outcome.
 */
import { expect, it } from 'vitest';
import { MeetChatSetType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { chatRefusal, mayDraw, sharesToEnd } from './rights';
import { newMeeting, newMember } from './rooms';

const user = { id: 1, username: '张三', utel: '1' };

// the columns: share_priviledge_type, the role of the new sharer, whether another member shares, and whose share ends
it.each([
  [0, Role.attendee, true, ''],
  [1, Role.attendee, false, 'new'],
  [1, Role.host, true, ''],
  [2, Role.attendee, false, ''],
  [2, Role.attendee, true, 'new'],
  [2, Role.host, true, 'old'],
  [3, Role.attendee, true, 'old'],
])(
  'with share_priviledge_type %i, role %i and another share (%s), ends the share of: %s',
  (setting, role, shared, ends) => {
    const room = newMeeting(user, '1', { settings: { share_priviledge_type: setting } });
    // The new sharer already has `share_status` 1, as `sharesToEnd` runs after the share has
    // started and leaves this member out of the other sharers.
    const member = newMember(user, 'new', { role, share_status: 1 });
    const other = newMember(user, 'old', { share_status: Number(shared) });
    for (const one of [member, other]) room.members.set(one.memid, one);
    // `new` means that the new share is turned away, and `old` that it takes over. With setting 2
    // and another share, an attendee gets `new` and a host `old`.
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

// the columns: chat_priviledge_type, the sender, and the allowed receivers
it.each<[number | undefined, Name, string]>([
  [allPrivateChat, 'attendee', 'all host presenter attendee'],
  [allMember, 'attendee', 'all'],
  [undefined, 'attendee', 'all'],
  [hostOrSpeaker, 'attendee', 'host presenter'],
  [none, 'attendee', ''],
  [none, 'presenter', 'all host presenter attendee'],
  [none, 'host', 'all host presenter attendee everybodyWaiting'],
  [none, 'waiting', 'everybodyWaiting'],
])('with chat_priviledge_type %s, lets the %s write to: %s', (chat_priviledge_type, name, allowed) => {
  // The keys are the words in the last column of the table, and their order has to match it.
  // Without a `receiver`, a message is for everybody.
  const messages = {
    all: { msg_to_type: MemType.meeting },
    host: { msg_to_type: MemType.meeting, receiver: people.host },
    presenter: { msg_to_type: MemType.meeting, receiver: people.presenter },
    attendee: { msg_to_type: MemType.meeting, receiver: people.attendee },
    everybodyWaiting: { msg_to_type: MemType.waiting },
  };
  // `chatRefusal` returns a reason or `undefined`, so no result means allowed. For an attendee
  // under `hostOrSpeaker`, `all` fails because it has no receiver, which leaves `host presenter`.
  const may = Object.entries(messages).filter(
    ([, message]) => !chatRefusal({ chat_priviledge_type }, people[name], message),
  );
  expect(may.map(([to]) => to).join(' ')).toBe(allowed);
});

const board = { share_status: 1, share_type: 3 };
/**
 * Each sharer differs in one condition of `mayDraw`: `closed` doesn't allow drawing, and `screen`
 * allows it but doesn't share images. The other two share nothing.
 */
const painters = {
  sharer: newMember(user, 'sharer', { ...board, is_allow_whiteboard_change: 1 }),
  closed: newMember(user, 'closed', board),
  screen: newMember(user, 'screen', { share_status: 1, share_type: 2, is_allow_whiteboard_change: 1 }),
  li: newMember(user, 'li'),
  wang: newMember(user, 'wang'),
};
type Painter = keyof typeof painters;

// A viewer may send only drawings of their own to a sharer who allows it. The sharer may send a
// change back only to its author, and never an `added` one. The last row shows that `closed` can
// still do this, since the permission concerns only what viewers send.
it.each<[who: Painter, to: Painter, operation: string, author: Painter, may: boolean]>([
  ['li', 'sharer', 'added', 'li', true],
  ['li', 'sharer', 'removed', 'li', true],
  ['li', 'sharer', 'added', 'wang', false],
  ['li', 'closed', 'added', 'li', false],
  ['li', 'screen', 'added', 'li', false],
  ['li', 'wang', 'added', 'li', false],
  ['sharer', 'li', 'removed', 'li', true],
  ['sharer', 'li', 'removed', 'wang', false],
  ['sharer', 'li', 'added', 'li', false],
  ['closed', 'li', 'modified', 'li', true],
])('lets %s send %s a drawing that was %s by %s: %s', (who, to, operation, author, may) => {
  const drawing = JSON.stringify({ operation, memid: painters[author].memid });
  expect(mayDraw(painters[who], painters[to], drawing)).toBe(may);
});

it('lets the sharer clear the drawings of viewers, and rejects invalid drawings', () => {
  const { sharer, li, wang } = painters;
  // The sharer is the author of the clearing itself, so only `memidList` makes `li` a valid
  // target. `wang` isn't in it and is refused. The `null` checks that entries without an author
  // are accepted.
  const clear = JSON.stringify({ operation: 'clear', memid: sharer.memid, memidList: [null, li.memid] });
  expect([li, wang].map((target) => mayDraw(sharer, target, clear))).toEqual([true, false]);
  const withPoints = (count: number) =>
    JSON.stringify({ operation: 'added', memid: li.memid, object: { points: Array(count).fill([0, 0]) } });
  // These fail in turn as invalid JSON, for missing fields, as no object, for a missing `memid`,
  // and for too many points.
  for (const drawing of ['', '[]', 'null', '{"operation":"added"}', withPoints(1001), withPoints(50_000)])
    expect(mayDraw(li, sharer, drawing)).toBe(false);
  // Exactly 1000 points pass between the same members, so the refusals above are due to the
  // drawings.
  expect(mayDraw(li, sharer, withPoints(1000))).toBe(true);
});
