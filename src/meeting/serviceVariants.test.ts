import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GroupState, JoinType } from '../api/records/meeting';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import type { Meeting } from './Meeting';
import type { MessageDataModel } from './push/message';
import { memberList, respond, SELF, success } from './service.testing';
import { fakeRoomClient, joinWith } from './testing';

/*
 * Responses that the local service never sends, but another service may.
 */

let time: TestTime;
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
});
afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

const NO_DATA = { result: 1001, msg: '没有数据' };
const DETAILS = success({ uuid: 'U', conf_type: 1 });
const OTHER = { memid: 'B', mem_type: 1 };
const names = ({ members }: Meeting) => members.memberList.value.map(({ memid }) => memid).join('');

/** Starts a meeting. The service responds with `before` until the media room is open, and with `after` from then on. */
async function startMeeting(before: Record<string, object>, after: Record<string, object>) {
  const zone = { '/create-conference': success({ wss_url: 'W' }) };
  const joinMeetingWithParams = async () => respond({ ...zone, ...after });
  const conf = { uuid: 'U', accid: '', conf_type: 1, capacity: 9 };
  respond({ ...zone, ...before });
  const openRoom = () => Object.assign(fakeRoomClient(), { joinMeetingWithParams });
  const { switcher } = joinWith({ conf, join_param: { join_type: JoinType.create } }, openRoom);
  await time.advance(1000);
  return switcher.room.value!;
}

const KNOWN = { '/participants': memberList(SELF), '/U/get': success(), '/U': DETAILS };
const inMeeting = { name: 'inMeeting' };

test.each<[string, Record<string, object>, Record<string, object>, object, string]>([
  ['no members', { ...KNOWN, '/participants': memberList() }, KNOWN, inMeeting, 'self'],
  ['an error instead of the members', { ...KNOWN, '/participants': NO_DATA }, KNOWN, inMeeting, 'self'],
  ["that the meeting doesn't exist", { '/U': { result: 303001 } }, KNOWN, inMeeting, 'self'],
  [
    'only other members, also later',
    { ...KNOWN, '/participants': memberList(OTHER) },
    { ...KNOWN, '/participants': memberList(OTHER) },
    inMeeting,
    'selfB',
  ],
  [
    'an error instead of the members, also later',
    { ...KNOWN, '/participants': NO_DATA },
    { ...KNOWN, '/participants': NO_DATA },
    { why: 'failed', message: '连接会议失败,获取成员数据失败, 1001,没有数据' },
    'self',
  ],
])('starts a meeting if the service first returns %s', async (_, before, after, stage, there) => {
  const meeting = await startMeeting(before, after);
  expect(meeting.stage.value).toMatchObject(stage);
  expect(names(meeting)).toBe(there);
  meeting.leaveMeeting();
});

const ofMembers = (mem_seq: number, event: string, record: object): MessageDataModel => ({
  event,
  mem_seq,
  uuid: 'U',
  payload: { memlist: [record] },
});
const joined = (mem_seq: number, memid: string) => ofMembers(mem_seq, 'user.joined', { memid, mem_type: 1 });

/** A response that is sent once, and the one that is sent from then on. */
const firstThen = (first: object, later: object) => {
  const responses = [first];
  return () => responses.pop() ?? later;
};

type Case = [
  what: string,
  Record<string, object>,
  MessageDataModel[],
  (meeting: Meeting) => unknown,
  unknown,
];

test.each<Case>([
  [
    'rejects requests for missing push messages',
    { ...KNOWN, '/participants': firstThen(memberList(SELF), memberList(SELF, OTHER)), '/msg': NO_DATA },
    [joined(5, 'C')],
    names,
    'selfB',
  ],
  [
    'omits the number of the latest message',
    { ...KNOWN, '/participants': success({ mem_seq: null, memlist: [SELF] }) },
    [joined(5, 'B')],
    names,
    'selfB',
  ],
  [
    'ends a share with status 1',
    KNOWN,
    [
      ofMembers(2, 'user.share_started', { ...SELF, share_status: 1, share_type: 1 }),
      ofMembers(3, 'user.share_stoped', { ...SELF, share_status: 1, share_type: 1 }),
    ],
    ({ members }) => members.sharingMembers.value.length,
    0,
  ],
  [
    'sends no group record before there are groups',
    KNOWN,
    [{ event: 'conf.group_info_add', seq: 1, uuid: 'U', payload: { uuid: 'G', name: '一组' } }],
    ({ groups }) => [groups.group.value.state, groups.getGroupInfo('G')?.name],
    [GroupState.none, '一组'],
  ],
  [
    'omits names',
    {
      ...KNOWN,
      '/participants': memberList(SELF, OTHER),
      '/U': success({ uuid: 'U', conf_type: 1, group: { state: 2, group_list_info: [{ uuid: 'G' }] } }),
    },
    [],
    ({ members, groups }) => [members.getMemberModel('B')?.username, groups.getGroupInfo('G')?.name],
    ['成员', '讨论组'],
  ],
])('works with a service that %s', async (_, responses, messages, read, expected) => {
  const meeting = await startMeeting(responses, responses);
  meeting.inbox.receive(messages);
  await time.advance(1000);
  expect(read(meeting)).toEqual(expected);
  meeting.leaveMeeting();
});

const ENDED = success({ uuid: 'U', conf_type: 1, status: 0 });
const GROUP = { uuid: 'G', conf_type: 5, group: { master_uuid: 'U', state: GroupState.running } };
const over = { name: 'over', message: '会议已结束' };
test.each<[string, string, Record<string, object>, object, string]>([
  ['the meeting, which still lists its members', 'U', { '/U': ENDED }, over, 'U'],
  ['the meeting, but describes it as running for 5 s', 'U', { '/U': firstThen(DETAILS, ENDED) }, over, 'U'],
  ['the meeting while the user is in a group', 'G', { '/U': ENDED }, over, 'G'],
  ['the group', 'G', { '/U': DETAILS, '/G': success({ ...GROUP, status: 0 }) }, inMeeting, 'U'],
  ['another group', 'G', { '/U': DETAILS, '/G': success(GROUP) }, inMeeting, 'G'],
])(
  'finds out which room has ended if the push message names none: %s',
  async (_, uuid, answers, stage, room) => {
    const { switcher } = (await startMeeting(KNOWN, KNOWN)).meetingSession;
    const joins = ({ uuid }: Record<string, unknown>) =>
      success({
        conf: uuid === 'G' ? GROUP : { uuid, conf_type: 1 },
        mem: SELF,
        join_param: { join_type: 0 },
      });
    const rooms = {
      '/join-conference': success({ wss_url: 'W' }),
      '/conferences/join': joins,
      '/G': success(GROUP),
    };
    respond({ ...rooms, ...KNOWN });
    if (uuid === 'G') void switcher.room.value!.joinMeetingGroupDiscussion({ uuid });
    await time.advance(1000);
    respond({ ...rooms, ...KNOWN, ...answers });
    switcher.room.value!.inbox.receive([{ event: 'conf.ended' }]);
    await time.advance(15_000);
    const { stage: shown, uuid: there, leaveMeeting } = switcher.room.value!;
    expect([shown.value, there]).toMatchObject([stage, room]);
    leaveMeeting.call(switcher.room.value);
  },
);
