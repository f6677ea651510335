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

interface PendingRequest {
  path: string;
  body: unknown;
  respond: (body: object) => Promise<unknown>;
}

let time: TestTime;
let meeting: Meeting;
/** The requests so far. The test sends the responses. */
let requests: PendingRequest[];
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
  requests = [];
  vi.stubGlobal(
    'fetch',
    (address: string, { body }: { body?: string }) =>
      new Promise((done) => {
        const respond = (data: object) => {
          done({ status: 200, text: async () => JSON.stringify({ result: 0, ...data }) });
          return time.advance(0);
        };
        requests.push({ path: new URL(address).pathname, body: body && JSON.parse(body), respond });
      }),
  );
});
afterEach(() => {
  meeting.leaveMeeting();
  clock.use();
  vi.unstubAllGlobals();
});

function meetingWithGroups(self: MemberDataModel = {}, state = GroupState.running) {
  meeting = aMeeting({ conf: { uuid: 'U', group: { state, group_list_info: list } } });
  meeting.members.reload([
    { ...SELF, ...self },
    { memid: 'A', group_uuid: 'G1' },
  ]);
  return meeting;
}

/** Opens the list of groups, and follows the members of each group and those without one. */
function openGroupList({ groups }: Meeting) {
  const ids = (members: readonly { memid: string }[]) => members.map(({ memid }) => memid).join('');
  const shown = { members: '' };
  const stop = effect(() => {
    const { groups: all, unassigned } = groups.split.value;
    shown.members = [...all.map(({ members }) => members), unassigned].map(ids).join(' ');
  });
  return { shown, stop };
}

test('loads the members of other rooms while a view shows them, and again after changes', async () => {
  const { events, members, groups } = meetingWithGroups();
  const { shown, stop } = openGroupList(meeting);
  expect([shown.members, requests.length]).toEqual(['A  self', 1]);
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
  await requests[0]!.respond({ data: all });
  // members of the current room come from push messages
  expect([shown.members, requests.length]).toEqual(['A B selfC', 2]);
  const b = groups.everybody.value.find(({ memid }) => memid === 'B');
  members.update([{ memid: 'A', group_uuid: '' }]);
  members.remove(['A']);
  await requests[1]!.respond({ data: [SELF, { memid: 'B', group_uuid: 'G1' }] });
  expect([shown.members, requests.length]).toEqual(['B  self', 3]);
  expect(groups.everybody.value).toContain(b);
  stop();
  change();
  await requests[2]!.respond({ data: all });
  expect(requests.length).toBe(3);
  expect(groups.everybody.value).toHaveLength(2);
});

test("before the groups start, shows only the current room's members, and updates their groups", () => {
  const { members } = meetingWithGroups({}, GroupState.created);
  const { shown, stop } = openGroupList(meeting);
  expect(shown.members).toBe('A  self');
  members.reload([SELF, { memid: 'A', group_uuid: 'G2' }]);
  expect(shown.members).toBe(' A self');
  members.update([{ memid: 'A', group_uuid: 'gone' }]);
  expect([shown.members, requests.length]).toEqual(['  selfA', 0]);
  stop();
});

test("keeps the host's broadcasts in all rooms until the user closes them", () => {
  const { groups } = meetingWithGroups();
  groups.addBroadcast('三点前回来');
  const next = aMeeting({ conf: { uuid: 'G1' } }, undefined, meeting.meetingSession);
  next.groups.addBroadcast('带上笔记');
  expect(next.groups.broadcast.value).toBe('带上笔记\n三点前回来');
  next.groups.broadcast.value = undefined;
  expect(aMeeting({}, undefined, next.meetingSession).groups.broadcast.value).toBeUndefined();
});

test('a host inside a group can send broadcasts to all rooms, and end all groups', () => {
  meeting = aMeeting({ conf: { uuid: 'G1', conf_type: 5, group: { master_uuid: 'U' } } });
  void meeting.groups.meetingGroupSendBroadcast('三点前回来');
  void meeting.groups.endMeetingGroup();
  expect(requests.map(({ path }) => path.split('/').slice(-2))).toEqual([
    ['U', 'broadcast'],
    ['U', 'set'],
  ]);
});

test('keeps the invitation of a group until the host has joined it, it is deleted or all are declined', () => {
  const { groups } = meetingWithGroups();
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

const REJECTED = { result: 303403, msg: '主持人不允许自行选择讨论组' };
test.each([
  ['joins it after the service has assigned them', {}, GroupState.running, {}, 'U', true],
  ['can move from another group', { group_uuid: 'G1' }, GroupState.running, {}, 'G1', true],
  ['joins their own group without a request', { group_uuid: 'G2' }, GroupState.running, {}, undefined, true],
  ["doesn't join it if the service rejects that", {}, GroupState.running, REJECTED, 'U', false],
  ['joins it later if the groups have not started', {}, GroupState.created, {}, 'U', false],
] as const)('a user who chooses a group %s', async (_, self, state, response, form, isJoining) => {
  meetingWithGroups(self, state);
  const join = vi.spyOn(meeting, 'joinMeetingGroupDiscussion').mockResolvedValue();
  const joined = meeting.groups.joinGroup(list[1]!);
  if (form) {
    expect(requests[0]!.body).toEqual({ operator: 'self', mems: ['self'], form, to: 'G2' });
    expect(join).not.toHaveBeenCalled();
    await requests[0]!.respond(response);
  }
  expect([(await joined).ok, requests.length]).toEqual([response !== REJECTED, form ? 1 : 0]);
  expect(join).toHaveBeenCalledTimes(isJoining ? 1 : 0);
});

test.each([
  [GroupState.running, true],
  [GroupState.ended, false],
  [GroupState.created, false],
])(
  'a user in a group can choose another one only while the groups are running (state %i)',
  (state, isOffered) => {
    const conf = { conf_type: 5, settings: { is_allow_group_select: 1 } };
    meeting = aMeeting({ conf: { ...conf, group: { state, group_list_info: list } } });
    expect(meeting.groups.isNeedSelectGroup.value).toBe(isOffered);
  },
);
