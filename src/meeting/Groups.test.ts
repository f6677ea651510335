import { effect } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GroupState } from '../api/records/meeting';
import type { MemberDataModel } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import type { Meeting } from './Meeting';
import { aMeeting } from './testing';

const list = [
  { uuid: 'G1', name: '一组' },
  { uuid: 'G2', name: '二组' },
];
const SELF = { memid: 'self', mem_type: 1 };

interface Request {
  path: string;
  body: unknown;
  reply: (body: object) => Promise<unknown>;
}

let time: TestTime;
let meeting: Meeting;
/** What was asked of the service and waits for a reply. */
let asked: Request[];
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
  asked = [];
  vi.stubGlobal(
    'fetch',
    (address: string, { body }: { body?: string }) =>
      new Promise((answer) => {
        const reply = (data: object) => {
          answer({ status: 200, text: async () => JSON.stringify({ result: 0, ...data }) });
          return time.advance(0);
        };
        asked.push({ path: new URL(address).pathname, body: body && JSON.parse(body), reply });
      }),
  );
});
afterEach(() => {
  meeting.leaveMeeting();
  clock.use();
  vi.unstubAllGlobals();
});

function discussing(self: MemberDataModel = {}, state = GroupState.running) {
  meeting = aMeeting({ conf: { uuid: 'U', group: { state, group_list_info: list } } });
  meeting.members.reload([
    { ...SELF, ...self },
    { memid: 'A', group_uuid: 'G1' },
  ]);
  return meeting;
}

/** Who is in which group, and in none, as somebody sees it from now on. */
function look({ groups }: Meeting) {
  const ids = (members: readonly { memid: string }[]) => members.map(({ memid }) => memid).join('');
  const seen = { now: '' };
  const stop = effect(() => {
    const { groups: all, unassigned } = groups.split.value;
    seen.now = [...all.map(({ members }) => members), unassigned].map(ids).join(' ');
  });
  return { seen, stop };
}

test('people in other rooms are asked for while somebody looks, and again when something has changed', async () => {
  const { events, members, groups } = discussing();
  const { seen, stop } = look(meeting);
  expect([seen.now, asked.length]).toEqual(['A  self', 1]);
  const change = () => events.emit('MeetingGroupOrGroupMemberChange');
  change();
  change();
  const waiting = { memid: 'W', mem_type: 3 };
  const all = [
    SELF,
    { memid: 'A', group_uuid: 'G2' },
    { memid: 'B', group_uuid: 'G2' },
    { memid: 'C' },
    waiting,
  ];
  await asked[0]!.reply({ data: all });
  // who is here is known better by the pushes
  expect([seen.now, asked.length]).toEqual(['A B selfC', 2]);
  const b = groups.everybody.value.find(({ memid }) => memid === 'B');
  members.update([{ memid: 'A', group_uuid: '' }]);
  members.remove(['A']);
  await asked[1]!.reply({ data: [SELF, { memid: 'B', group_uuid: 'G1' }] });
  expect([seen.now, asked.length]).toEqual(['B  self', 3]);
  expect(groups.everybody.value).toContain(b);
  stop();
  change();
  await asked[2]!.reply({ data: all });
  expect(asked.length).toBe(3);
  expect(groups.everybody.value).toHaveLength(2);
});

test('before a discussion everybody is here, and whole records tell their groups anew', () => {
  const { members } = discussing({}, GroupState.created);
  const { seen, stop } = look(meeting);
  expect(seen.now).toBe('A  self');
  members.reload([SELF, { memid: 'A', group_uuid: 'G2' }]);
  expect(seen.now).toBe(' A self');
  members.update([{ memid: 'A', group_uuid: 'gone' }]);
  expect([seen.now, asked.length]).toEqual(['  selfA', 0]);
  stop();
});

test('what the host says to all is kept in every room until it is put away', () => {
  const { groups } = discussing();
  groups.addBroadcast('三点前回来');
  const next = aMeeting({ conf: { uuid: 'G1' } }, undefined, meeting.meetingSession);
  next.groups.addBroadcast('带上笔记');
  expect(next.groups.broadcast.value).toBe('带上笔记\n三点前回来');
  next.groups.broadcast.value = undefined;
  expect(aMeeting({}, undefined, next.meetingSession).groups.broadcast.value).toBeUndefined();
});

test('a host inside a group speaks to all rooms, and ends the discussion of all', () => {
  meeting = aMeeting({ conf: { uuid: 'G1', conf_type: 5, group: { master_uuid: 'U' } } });
  void meeting.groups.meetingGroupSendBroadcast('三点前回来');
  void meeting.groups.endMeetingGroup();
  expect(asked.map(({ path }) => path.split('/').slice(-2))).toEqual([
    ['U', 'broadcast'],
    ['U', 'set'],
  ]);
});

test('a group calls until it was visited, is gone, or the host ignores all calls', () => {
  const { groups } = discussing();
  const names = () => groups.groupInviteList.value.map(({ name }) => name).join();
  for (const uuid of ['G1', 'G2', 'G1']) groups.addHostInvitation(uuid);
  expect(names()).toBe('一组,二组');
  groups.removeHostInvitation('G1');
  expect(names()).toBe('二组');
  groups.addHostInvitation('G1');
  groups.changeList(() => [list[0]!]);
  expect(names()).toBe('一组');
  groups.clearHostInvitations();
  expect(names()).toBe('');
});

const REFUSED = { result: 303403, msg: '主持人不允许自行选择讨论组' };
test.each([
  ['enters it when the service has agreed', {}, GroupState.running, {}, 'U', true],
  ['comes from another one', { group_uuid: 'G1' }, GroupState.running, {}, 'G1', true],
  ['need not ask when they belong there', { group_uuid: 'G2' }, GroupState.running, {}, undefined, true],
  ['stays when refused', {}, GroupState.running, REFUSED, 'U', false],
  ['waits for the discussion', {}, GroupState.created, {}, 'U', false],
] as const)('who joins a group %s', async (_, self, state, answer, form, enters) => {
  discussing(self, state);
  const enter = vi.spyOn(meeting, 'joinMeetingGroupDiscussion').mockResolvedValue();
  const joined = meeting.groups.joinGroup(list[1]!);
  if (form) {
    expect(asked[0]!.body).toEqual({ operator: 'self', mems: ['self'], form, to: 'G2' });
    expect(enter).not.toHaveBeenCalled();
    await asked[0]!.reply(answer);
  }
  expect([(await joined).ok, asked.length]).toEqual([answer !== REFUSED, form ? 1 : 0]);
  expect(enter).toHaveBeenCalledTimes(enters ? 1 : 0);
});

test.each([
  [GroupState.running, true],
  [GroupState.ended, false],
  [GroupState.created, false],
])(
  'who belongs nowhere and still sits in a group returns before they choose another: %i',
  (state, isAsked) => {
    const conf = { conf_type: 5, settings: { is_allow_group_select: 1 } };
    meeting = aMeeting({ conf: { ...conf, group: { state, group_list_info: list } } });
    expect(meeting.groups.isNeedSelectGroup.value).toBe(isAsked);
  },
);
