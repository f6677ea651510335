import { batch, type Signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CreateMeetModel, GroupState, JoinType } from '../api/records/meeting';
import { DeviceStatus, DeviceType, MemType } from '../api/records/member';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { isNetworkAvailable } from '../core/network';
import { session } from '../core/session';
import { TestTime } from '../core/TestTime';
import type { ConnectionState, JoinMeetingOptions } from '../media/Engine';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import { sources } from '../media/sources';
import type { MeetingSession } from './MeetingSession';
import { webSocketManager } from './push/WebSocketManager';
import { reload } from './reload';
import { answer, data, people, SELF } from './service.testing';
import { comesIn, emptyRoom } from './testing';

let meetingSession: MeetingSession;
let time: TestTime;
/** How somebody came into each media room. */
let entered: JoinMeetingOptions[];
/** How the SFU takes whoever comes next. */
let sfu: () => ConnectionState | Promise<ConnectionState>;
/** Whom it doesn't let in it refuses, or it says nothing. */
let isAnswered: boolean;
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
  entered = [];
  sfu = () => 'connected';
  isAnswered = true;
});
afterEach(() => {
  here().leaveMeeting();
  expect([time.waiting, session.meetingToken]).toEqual([0, '']);
  clock.use();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const here = () => meetingSession.switcher.room.value!;
const where = () => [here().uuid, here().stage.value];

function openRoom(): RoomClientRepository {
  const room = emptyRoom();
  const joinMeetingWithParams = async (options: JoinMeetingOptions) => {
    entered.push({ ...options });
    const state = await sfu();
    Object.assign(room.engine.signalClient, { isRefused: isAnswered && state === 'disconnected' });
    (room.engine.connectionState as Signal<string>).value = state;
  };
  return Object.assign(room, { joinMeetingWithParams });
}

const GONE = { result: 303001, msg: '会议不存在' };
const NOT_HERE = { result: 303403, msg: '您不在该会议中' };
const REMOVED = { result: 303012, msg: '您已被移出会议' };
const BUSY = { result: 500, msg: '系统繁忙' };
const WAITS = people({ ...SELF, mem_type: 3 });
const OTHERS = people({ memid: 'B', mem_type: 1 });
const CONF = { uuid: 'U', accid: '', conf_type: 1, capacity: 9 };
const HERE = { '/participants': people(SELF), '/U': data(CONF) };
/** The meeting leaves it to people what is on when they come. */
const UNMUTED = { join_type: JoinType.join, is_audio_off: 0, is_video_off: 0 };
const ZONE = {
  '/create-conference': data({ wss_url: 'W' }),
  '/join-conference': data({ wss_url: 'W' }),
  // it refuses whom it has there all the while
  '/conferences/join': NOT_HERE,
  '/U/get': data(),
  '/msg': data(),
};

/** Somebody is in the meeting with an open microphone, or waits to be let in. */
async function somebodyAt(name: 'inMeeting' | 'waitingRoom', answers: object = HERE) {
  const join_type = name === 'inMeeting' ? JoinType.join : JoinType.waitingRoom;
  answer({ ...ZONE, ...answers });
  meetingSession = comesIn({ conf: CONF, join_param: { join_type } }, openRoom);
  await time.advance(1000);
  expect(here().stage.value.name).toBe(name);
  (here().roomClient.engine.own.isMyAudioMuted as Signal<boolean>).value = false;
}

/** The push channel returns, and what was missed is made up for. */
async function returns(ms = 6000) {
  webSocketManager.events.emit('connected');
  await time.advance(ms);
}

const inside = { name: 'inMeeting' };
const atTheDoor = { name: 'waitingRoom' };
const out = (message: string) => ({ name: 'over', message });

test.each<[string, 'inMeeting' | 'waitingRoom', object, object]>([
  ['still waits', 'waitingRoom', WAITS, atTheDoor],
  ['was let in', 'waitingRoom', people(SELF), inside],
  ['was removed', 'waitingRoom', OTHERS, out('您已不在等待室中')],
  ['may not ask any more', 'waitingRoom', NOT_HERE, out('您已不在等待室中')],
  ['waits for a meeting that is over', 'waitingRoom', GONE, out('会议已结束')],
  ['is still in', 'inMeeting', people(SELF), inside],
  ['was sent to wait', 'inMeeting', WAITS, atTheDoor],
  ['was removed', 'inMeeting', OTHERS, out('网络原因，已断开会议')],
  ['may not ask any more', 'inMeeting', NOT_HERE, out('网络原因，已断开会议')],
  ['was removed for good', 'inMeeting', REMOVED, out('主持人将您移出会议')],
  ['was in a meeting that is over', 'inMeeting', GONE, out('会议已结束')],
  ['asks a busy service', 'inMeeting', BUSY, inside],
])('after an outage whoever %s (%s) goes where they belong', async (_, name, list, stage) => {
  await somebodyAt(name, name === 'inMeeting' ? HERE : { ...HERE, '/participants': WAITS });
  answer({ ...ZONE, '/participants': list, '/U': data(CONF) });
  await returns();
  expect(here().stage.value).toMatchObject(stage);
});

test('one list without somebody who is there, or one refusal, sends nobody out', async () => {
  await somebodyAt('inMeeting');
  const once = (odd: object) => {
    const replies = [odd];
    return () => replies.pop() ?? people(SELF);
  };
  for (const odd of [OTHERS, NOT_HERE, BUSY, GONE]) {
    answer({ ...ZONE, ...HERE, '/participants': once(odd) });
    await returns();
    expect(here().stage.value).toEqual(inside);
    expect(here().members.memberList.value.map(({ memid }) => memid)).toEqual(['self']);
  }
});

test.each([OTHERS, NOT_HERE])(
  'who waits goes on waiting where only those inside are told who is there',
  async (nothing) => {
    await somebodyAt('waitingRoom', { '/participants': nothing });
    webSocketManager.socketStatus.value = 'connected';
    await time.advance(60_000);
    answer({ '/participants': nothing, '/U': NOT_HERE });
    await returns();
    expect(here().stage.value).toEqual(atTheDoor);
    answer({ ...ZONE, ...HERE });
    await returns();
    expect(here().stage.value).toEqual(inside);
  },
);

test('who waits is let in also while there is no push channel', async () => {
  await somebodyAt('waitingRoom', { '/participants': WAITS });
  webSocketManager.socketStatus.value = 'reconnecting';
  answer({ ...ZONE, ...HERE });
  await time.advance(45_000);
  expect(here().stage.value).toEqual(inside);
});

test('whom the service has waiting, and has never named inside, goes to the door', async () => {
  answer({ ...ZONE, ...HERE, '/participants': WAITS });
  meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.join } }, openRoom);
  await time.advance(4000);
  expect(here().stage.value).toEqual(atTheDoor);
});

const inGroup = { uuid: 'G', conf_type: 5, group: { master_uuid: 'U', state: GroupState.running } };

/** Somebody is in a group; from then on the service answers so. */
async function sitsInGroup(answers: object) {
  await somebodyAt('inMeeting');
  const lets = ({ uuid }: Record<string, unknown>) =>
    data({
      conf: uuid === 'G' ? { ...CONF, ...inGroup } : CONF,
      mem: SELF,
      join_param: { join_type: JoinType.join },
      token: `for ${uuid}`,
    });
  const all = { ...ZONE, '/conferences/join': lets, ...HERE, '/G': data(inGroup) };
  answer(all);
  void here().joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  expect([where(), session.meetingToken]).toEqual([['G', inside], 'for G']);
  answer({ ...answers, ...all });
}

test.each<[string, object, unknown[]]>([
  ['in the main meeting', people(SELF), ['U', inside]],
  ['at its door', WAITS, ['U', atTheDoor]],
  ['nowhere', OTHERS, ['G', out('网络原因，已断开会议')]],
])('who is gone from a group may be %s', async (_, list, place) => {
  await sitsInGroup({ '/G/participants': NOT_HERE, '/G': NOT_HERE, '/U/participants': list });
  await returns(10_000);
  expect(where()).toMatchObject(place);
});

test('who is gone from the main meeting may be in their group', async () => {
  const self = { ...SELF, group_uuid: 'G' };
  const split = { ...CONF, group: { state: GroupState.running, group_list_info: [G] } };
  await somebodyAt('inMeeting', { '/participants': people(self), '/U': data(split) });
  const lists = { '/U/participants': OTHERS, '/U/get': data(self), '/G/participants': people(self) };
  answer({ ...ZONE, ...lists, '/conferences/join': lets('G'), '/U': data(split), '/G': data(inGroup) });
  await returns(10_000);
  expect(where()).toEqual(['G', inside]);
});

test.each<[string, object, unknown[]]>([
  ['the main meeting, which goes on', OTHERS, ['U', inside]],
  ['nothing, as all is over', GONE, ['G', out('会议已结束')]],
])('a group that ends leaves its members %s', async (_, list, place) => {
  await sitsInGroup({ '/U/participants': list });
  here().inbox.receive([{ event: 'conf.ended', uuid: 'G' }]);
  await time.advance(1000);
  expect(where()).toMatchObject(place);
});

test('who sits in a group of before is taken to theirs once the next discussion runs', async () => {
  await sitsInGroup({});
  const group = { state: GroupState.running, group_list_info: [{ uuid: 'H' }] };
  const main = { '/U': data({ ...CONF, group }), '/U/participants': OTHERS };
  const next = { '/H': data({ ...inGroup, uuid: 'H' }), '/conferences/join': letsAll };
  answer({
    ...main,
    ...ZONE,
    '/U/get': data({ ...SELF, group_uuid: 'H' }),
    '/participants': people(SELF),
    ...next,
  });
  await time.advance(50_000);
  expect(where()).toEqual(['H', inside]);
});

test('who sits in a group stays there while the main meeting names none', async () => {
  await sitsInGroup({});
  const group = { state: GroupState.running };
  answer({
    ...ZONE,
    ...HERE,
    '/G': data(inGroup),
    '/U': data({ ...CONF, group }),
    '/U/participants': OTHERS,
  });
  await returns();
  expect(where()).toEqual(['G', inside]);
});

test('who returns from a group hears that another recording has begun meanwhile', async () => {
  await sitsInGroup({});
  const recorded = { ...CONF, cloud_recording_status: 1 };
  const memory = meetingSession.roomState('U');
  memory.details.value = recorded;
  Object.assign(memory, { lastSeq: 1 }).acceptedCloudRecording.value = true;
  const started = { event: 'conf.cloud_recording_started', uuid: 'U', seq: 2, payload: { memid: 'B' } };
  const news = { '/msg': data({ content: started }), '/U': data({ ...recorded, conf_seq: 2 }) };
  answer({ ...ZONE, ...HERE, ...news, '/conferences/join': letsAll });
  void here().backMainMeeting();
  await time.advance(1000);
  expect([where(), here().recording.isNoticeOpen.value]).toEqual([['U', inside], true]);
});

test.each<['inMeeting' | 'waitingRoom', string, object, object]>([
  ['waitingRoom', 'require.join_meeting', people(SELF), inside],
  ['inMeeting', 'require.join_waiting_room', WAITS, atTheDoor],
])(
  'whom the host moves (%s) gets there also if the message does not say where to',
  async (name, event, list, stage) => {
    await somebodyAt(name, { ...HERE, '/participants': name === 'inMeeting' ? people(SELF) : WAITS });
    answer({ ...ZONE, ...HERE, '/participants': list });
    here().inbox.receive([{ event }]);
    await time.advance(1000);
    expect(here().stage.value).toEqual(stage);
  },
);

test.each([
  ['inMeeting', 'stays, if it means who they were before', 'former', inside],
  ['inMeeting', 'goes there, if the service has made them somebody new', 'new', atTheDoor],
  ['waitingRoom', 'waits as who they are, if it means who they were before', 'former', atTheDoor],
  ['waitingRoom', 'waits as the new one, if the service has made them that', 'new', atTheDoor],
] as const)('who is sent to the door as another member (%s) %s', async (name, _, memid, stage) => {
  await somebodyAt(name, { ...HERE, ...(name === 'waitingRoom' && { '/participants': NOT_HERE }) });
  meetingSession.ownMemids.add('former');
  const payload = { conf: CONF, mem: { ...SELF, memid }, join_param: { join_type: JoinType.join } };
  here().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  await time.advance(1000);
  const self = memid === 'new' ? 'new' : 'self';
  expect([here().stage.value, here().selfMember.memid]).toEqual([stage, self]);
});

test('returns without reporting a leave if the order to wait was out of date', async () => {
  await somebodyAt('inMeeting');
  const send = vi.spyOn(webSocketManager, 'sendJoinMessage');
  const payload = { conf: CONF, mem: SELF, join_param: { join_type: JoinType.join } };
  here().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  await time.advance(0);
  expect(here().stage.value).toEqual(atTheDoor);
  await time.advance(4000);
  expect(here().stage.value).toEqual(inside);
  expect(send.mock.calls.map(([{ tomemtype }]) => tomemtype)).toEqual([MemType.meeting]);
});

test('who is let in as another member comes in, also where those who wait are told nothing', async () => {
  await somebodyAt('waitingRoom', { '/participants': NOT_HERE });
  const mem = { ...SELF, memid: 'new' };
  const replies = [NOT_HERE];
  answer({ ...ZONE, ...HERE, '/participants': () => replies.pop() ?? people(mem) });
  here().inbox.receive([
    { event: 'require.join_meeting', payload: { conf: CONF, mem, join_param: UNMUTED } },
  ]);
  await time.advance(1000);
  expect(here().stage.value).toEqual(inside);
});

test('who waits and hears of groups asks once who is there', async () => {
  await somebodyAt('waitingRoom', { '/participants': WAITS });
  const lists = [WAITS, WAITS, WAITS];
  answer({ '/U': data(CONF), '/participants': () => lists.pop() });
  here().inbox.receive([{ event: 'conf.group_open', uuid: 'U', seq: 1 }]);
  await time.advance(1000);
  expect(lists).toHaveLength(2);
});

const ELSEWHERE = { result: 303055, msg: '您不能加入该讨论组' };
const G = { uuid: 'G', name: '一组' };
const toG = { goal: { to: 'group', groupName: '一组' } };
const lets = (uuid: string, join_type = JoinType.join) =>
  data({ conf: { ...CONF, uuid }, mem: SELF, join_param: { join_type, is_audio_off: 1 } });
type Rooms = (asked: Record<string, unknown>) => object | undefined;

/** Somebody is in the main meeting, whose password is 123, and `rooms` tells whom the service lets into which. */
async function movesToG(rooms: Rooms, answers: object = {}, ms = 1000) {
  await somebodyAt('inMeeting');
  here().changeInfo({ password: '123' });
  const told: string[] = [];
  const follow = meetingSession.switcher.room.subscribe((room) => {
    room?.events.on('notice', ({ text }) => void told.push(text), room.signal);
  });
  answer({ ...ZONE, ...HERE, '/G': data({ ...CONF, uuid: 'G' }), '/conferences/join': rooms, ...answers });
  entered = [];
  void here().joinMeetingGroupDiscussion(G);
  await time.advance(ms);
  follow();
  return told;
}

test.each<[string, Rooms, object]>([
  [
    'that knows them still',
    ({ uuid, memid }) => (uuid === 'U' && memid === 'self' ? lets('U') : ELSEWHERE),
    OTHERS,
  ],
  ['that has them there all the while, and lets nobody in', () => ELSEWHERE, people(SELF)],
  [
    'that knows them no more',
    ({ uuid, password }) => (uuid === 'U' && password === '123' ? lets('U') : ELSEWHERE),
    OTHERS,
  ],
])(
  'who is refused another room returns to the one they came from, %s, and learns why',
  async (_, rooms, list) => {
    const told = await movesToG(rooms, { '/participants': list });
    expect([where(), told]).toEqual([['U', inside], ['您不能加入该讨论组']]);
    expect(entered).toMatchObject([{ microphoneOn: true, cameraOn: false }]);
  },
);

const letsAll: Rooms = ({ uuid }) => lets(String(uuid));

test('who can not come into the room that let them in returns, with what was on', async () => {
  const zone = ({ uuid }: Record<string, unknown>) => (uuid === 'G' ? BUSY : data({ wss_url: 'W' }));
  expect(await movesToG(letsAll, { '/join-conference': zone })).toEqual(['系统繁忙']);
  expect([where(), entered]).toMatchObject([['U', inside], [{ microphoneOn: true }]]);
});

test.each([
  [true, '操作失败'],
  [false, '网络请求出错，请稍后重试'],
])('nor where the SFU lets nobody in: it has answered %s', async (isRefused, why) => {
  sfu = () => (here().uuid === 'G' ? 'disconnected' : 'connected');
  isAnswered = isRefused;
  expect(await movesToG(letsAll, {}, 40_000)).toEqual([why]);
  expect(where()).toEqual(['U', inside]);
});

test.each<[string, object, Rooms]>([
  ['zone server', { '/join-conference': BUSY }, letsAll],
  ['service', { '/participants': BUSY }, () => BUSY],
])('a %s that is busy for some time throws nobody out', async (_, answers, rooms) => {
  await movesToG(rooms, answers, 10_000);
  expect(here().stage.value).toMatchObject({ goal: { to: 'mainMeeting' } });
  answer({ ...ZONE, ...HERE, '/conferences/join': letsAll });
  await time.advance(10_000);
  expect(where()).toEqual(['U', inside]);
});

test('whether a message was sent whose answer is lost becomes known in the next room as well', async () => {
  await somebodyAt('inMeeting');
  const main = here();
  const sent = Promise.all(['一', '二'].map((text) => main.chat.sendChatMessage(text, MemType.meeting)));
  answer({ ...ZONE, ...HERE, '/G': data({ ...CONF, uuid: 'G' }), '/conferences/join': letsAll });
  void main.joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  const group = here();
  const told: string[] = [];
  group.events.on('notice', ({ text }) => told.push(text));
  const chat_msgs = ['self', 'B'].map((sender) => ({ sender, msg_to_type: 1, content: { msg: '一' } }));
  group.inbox.receive([{ event: 'conf.chat_msg', uuid: 'U', payload: { chat_msgs } }]);
  await time.advance(3000);
  expect([await sent, told]).toEqual([[true, false], ['网络请求出错，请稍后重试']]);
  expect([main, group].map(({ chat }) => chat.meetingChatList.value.length)).toEqual([1, 0]);
});

test('who is let in from the waiting room tries for half a minute, and turns back to it if sent there', async () => {
  await somebodyAt('waitingRoom', { '/participants': WAITS });
  const letIn = (answers: object) => {
    answer({ ...HERE, ...answers });
    const payload = { conf: CONF, mem: SELF, join_param: { join_type: JoinType.join } };
    here().inbox.receive([{ event: 'require.join_meeting', payload }]);
  };
  const busy = { ...ZONE, '/join-conference': BUSY };
  letIn(busy);
  await time.advance(20_000);
  expect(here().stage.value).toMatchObject({ name: 'connecting' });
  answer({ ...busy, '/U': data(CONF), '/participants': WAITS });
  await time.advance(10_000);
  expect(here().stage.value).toEqual(atTheDoor);
  letIn({ ...ZONE });
  let refusals = 2;
  sfu = () => (refusals-- > 0 ? 'disconnected' : 'connected');
  await time.advance(10_000);
  expect(here().stage.value).toEqual(inside);
});

test.each<[string, object, object, object]>([
  ['zone server refuses', { '/join-conference': BUSY }, people(SELF), out('连接会议失败,500,系统繁忙')],
  ['SFU refuses', {}, people(SELF), out('会议断开连接,000003')],
  ['meeting has ended meanwhile', {}, GONE, out('会议已结束')],
])('the first way into a meeting fails at once, and says why: the %s', async (_, answers, list, stage) => {
  sfu = () => 'disconnected';
  answer({ ...ZONE, '/participants': list, '/U': data(CONF), ...answers });
  meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.join } }, openRoom);
  await time.advance(0);
  expect(here().stage.value).toMatchObject(stage);
});

test('the first way into a meeting is tried again for a quarter of a minute where nobody answers', async () => {
  const waiting = { ...ZONE, ...HERE, '/join-conference': () => undefined };
  const enter = async (ms: number) => {
    meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.join } }, openRoom);
    await time.advance(ms);
  };
  for (const silent of [waiting, {}]) {
    for (const cut of [4000, 10_000, 14_000]) {
      answer(silent);
      await enter(cut);
      answer({ ...ZONE, ...HERE });
      await time.advance(6000);
      expect(here().stage.value).toEqual(inside);
      here().leaveMeeting();
    }
  }
  answer(waiting);
  await enter(9000);
  isNetworkAvailable.value = false;
  answer({ ...ZONE, ...HERE });
  isNetworkAvailable.value = true;
  await time.advance(0);
  expect(here().stage.value).toEqual(inside);
  here().leaveMeeting();
  answer(waiting);
  await enter(20_000);
  expect(here().stage.value).toMatchObject(out('连接会议失败,0000001,网络请求出错，请稍后重试'));
});

test.each<[string, Rooms]>([
  ['room', ({ uuid }) => (uuid === 'U' ? lets('U') : undefined)],
  ['SFU', letsAll],
])('nobody waits for a %s that does not answer: a step back leads to the one before', async (_, rooms) => {
  sfu = () => (here().uuid === 'G' ? new Promise(() => {}) : 'connected');
  await movesToG(rooms);
  here().cancelConnecting();
  expect(here().stage.value).toMatchObject(toG);
  await time.advance(2000);
  here().cancelConnecting();
  await time.advance(1000);
  expect([where(), entered.at(-1)]).toMatchObject([['U', inside], { microphoneOn: true }]);
});

test('whose line is cut on the way into a group, and for longer than that is tried, returns as who they were', async () => {
  await movesToG(() => undefined, {}, 75_000);
  expect(here().stage.value).toMatchObject({ goal: { to: 'mainMeeting' } });
  const rooms: Rooms = ({ memid = 'somebody new' }) =>
    data({ conf: CONF, mem: { ...SELF, memid }, join_param: UNMUTED });
  answer({ ...ZONE, ...HERE, '/conferences/join': rooms });
  await time.advance(15_000);
  expect([where(), here().selfMember.memid]).toEqual([['U', inside], 'self']);
});

test('whom a list has where they are refused does not go in circles for long', async () => {
  await sitsInGroup({});
  let asked = 0;
  const refuses = () => {
    asked++;
    return { result: 303011, msg: '会议已锁定' };
  };
  answer({ '/G/participants': GONE, ...ZONE, ...HERE, '/conferences/join': refuses });
  void here().backMainMeeting();
  await time.advance(45_000);
  expect(here().stage.value).toMatchObject(out('连接会议失败,303011,会议已锁定'));
  expect(asked).toBeLessThan(50);
});

test('who is refused everywhere need not wait until the service tells where they are', async () => {
  await movesToG(() => ELSEWHERE, { '/participants': () => undefined }, 5000);
  here().cancelConnecting();
  expect(here().stage.value).toMatchObject(out('离开会议'));
});

test('who is let back in, and loses that place to a late word of their leave, asks again', async () => {
  let times = 0;
  const rooms: Rooms = ({ uuid }) => {
    if (uuid !== 'U') return ELSEWHERE;
    times++;
    return lets('U');
  };
  await movesToG(rooms, { '/participants': () => (times > 1 ? people(SELF) : NOT_HERE) }, 5000);
  expect(where()).toEqual(['U', inside]);
});

test('who has left the media room for a moment, and is removed meanwhile, is out', async () => {
  await somebodyAt('inMeeting');
  here().roomClient.engine.hasLeftToRejoin = true;
  answer({ ...ZONE, '/participants': NOT_HERE, '/U': NOT_HERE, '/conferences/join': REMOVED });
  await returns(10_000);
  expect(here().stage.value).toMatchObject(out('主持人将您移出会议'));
});

test('whom the host mutes between two rooms returns muted', async () => {
  await movesToG(({ uuid }) => (uuid === 'U' ? lets('U') : undefined), {}, 3000);
  here().own.onHostRequireMute();
  here().cancelConnecting();
  await time.advance(1000);
  expect([where(), entered]).toMatchObject([['U', inside], [{ microphoneOn: false }]]);
});

test('a meeting that ends while somebody is between its rooms is over', async () => {
  await movesToG(() => GONE, { '/participants': GONE });
  expect(here().stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
});

test('who leaves while the next room lets them in is not there either', async () => {
  const announced = vi.spyOn(webSocketManager, 'sendJoinMessage');
  await movesToG(() => {
    here().leaveMeeting();
    return lets('G');
  });
  expect(announced).toHaveBeenLastCalledWith(expect.objectContaining({ touuid: 'G', minfo: 'leave' }));
});

test('who comes back from a group into a main meeting that has forgotten them joins it by its password', async () => {
  await sitsInGroup({});
  meetingSession.roomState('U').details.value = { ...CONF, password: '123' };
  const rooms: Rooms = ({ password }) =>
    password === '123' && !session.meetingToken ? lets('U') : ELSEWHERE;
  answer({ ...ZONE, ...HERE, '/conferences/join': rooms, '/participants': OTHERS });
  void here().backMainMeeting();
  await time.advance(1000);
  expect(where()).toEqual(['U', inside]);
});

test('who ends the meeting from inside a group ends all of it, unless that is refused', async () => {
  await sitsInGroup({ '/G/dismiss': data() });
  const end = () => {
    void here().endMeeting();
    return time.advance(1000);
  };
  await end();
  expect(where()).toEqual(['G', inside]);
  answer({ '/U/dismiss': data() });
  await end();
  expect(here().stage.value).toMatchObject({ why: 'ended' });
});

test('a group calls the host until they have come, or the discussion is over', async () => {
  await somebodyAt('inMeeting');
  meetingSession.hostInvitations.value = ['G', 'K'];
  answer({ ...ZONE, ...HERE, '/G': data(inGroup), '/conferences/join': letsAll });
  void here().joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  expect(meetingSession.hostInvitations.value).toEqual(['K']);
  here().groups.endDiscussion();
  expect(meetingSession.hostInvitations.value).toEqual([]);
});

test('who is between two rooms is not missed in the one they have left', async () => {
  await movesToG(() => undefined, { '/participants': NOT_HERE });
  await returns();
  expect(here().stage.value).toMatchObject(toG);
});

test('whom the meeting lets in muted, or the host mutes on the way, arrives so, and with the camera off', async () => {
  const muted = { microphoneOn: false, cameraOn: true };
  const unseen = { microphoneOn: true, cameraOn: false };
  for (const [rule, order, expected] of [
    [{ is_audio_off: 1 }, undefined, muted],
    [{ is_video_off: 1 }, undefined, unseen],
    [{}, 'onHostRequireMute', muted],
    [{}, 'onHostRequireOffVideo', unseen],
  ] as const) {
    answer({ ...ZONE, ...HERE });
    const join_param = { ...UNMUTED, ...rule };
    meetingSession = comesIn({ conf: CONF, join_param }, openRoom, {
      muteOnJoin: false,
      videoOffOnJoin: false,
    });
    if (order) here().own[order]();
    await time.advance(1000);
    expect(entered.at(-1)).toMatchObject(expected);
    here().leaveMeeting();
  }
});

test('a meeting that ends while somebody comes in is over for them, unless it has begun anew', async () => {
  sfu = () => new Promise(() => {});
  answer({ ...ZONE, ...HERE });
  meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.join } }, openRoom);
  const hearsTheEnd = () => {
    here().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
    return time.advance(1000);
  };
  await hearsTheEnd();
  expect(here().stage.value.name).toBe('connecting');
  answer({ ...ZONE, ...HERE, '/participants': GONE });
  await hearsTheEnd();
  expect(here().stage.value).toMatchObject({ why: 'ended', message: '会议已结束', timedOut: false });
});

/** The SFU has closed the media room on a line that held, or has forgotten the person: where do they come in now? */
function findsRoom(isClosed: boolean) {
  const found = { address: '' };
  void entered
    .at(-1)!
    .findRoom(isClosed)
    .then((address = '') => Object.assign(found, { address }));
  return found;
}

test('whom the SFU has forgotten finds the room again, as often as that happens', async () => {
  await somebodyAt('inMeeting');
  for (const answers of [ZONE, { '/join-conference': BUSY }, ZONE]) {
    answer({ ...HERE, ...answers });
    const found = findsRoom(false);
    await time.advance(5000);
    answer({ ...HERE, ...ZONE });
    await time.advance(3000);
    expect(found.address).toMatch(/^W\/\?roomId=U&peerId=self&request_type=join/);
  }
  answer({ ...ZONE, '/participants': OTHERS });
  findsRoom(false);
  await time.advance(6000);
  expect(here().stage.value).toMatchObject(out('网络原因，已断开会议'));
});

test('the push channel has three seconds to say why the media room was closed', async () => {
  await somebodyAt('inMeeting');
  const found = findsRoom(true);
  await time.advance(2900);
  here().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  await time.advance(5000);
  expect([found.address, here().stage.value]).toMatchObject(['', { why: 'ended', message: '会议已结束' }]);
});

test.each<[string, number, object, object]>([
  ['now and then', 20_000, people(SELF), inside],
  ['but not twice in a row', 17_000, people(SELF), out('您已在别处入会或被移出会议')],
  ['unless the lists lack them', 20_000, OTHERS, out('您已在别处入会或被移出会议')],
])('whose media room is closed comes in anew, %s', async (_, ms, list, stage) => {
  await somebodyAt('inMeeting');
  const first = findsRoom(true);
  await time.advance(ms);
  expect(first.address).not.toBe('');
  answer({ ...ZONE, ...HERE, '/participants': list });
  findsRoom(true);
  await time.advance(9000);
  expect(here().stage.value).toMatchObject(stage);
});

test('whose media room does not come back enters it anew, with what was on', async () => {
  answer({ ...ZONE, ...HERE });
  meetingSession = comesIn({ conf: CONF, join_param: UNMUTED }, openRoom);
  await time.advance(1000);
  const { own, connectionState } = here().roomClient.engine;
  const isMuted = own.isMyAudioMuted as Signal<boolean>;
  isMuted.value = false;
  batch(() => {
    (connectionState as Signal<string>).value = 'disconnected';
    isMuted.value = true;
  });
  await time.advance(1000);
  expect(where()).toEqual(['U', inside]);
  expect(entered).toMatchObject([{}, { microphoneOn: true, cameraOn: false }]);
});

test('after an outage the push channel is renewed, what was lost is told, and who is not heard is fetched', async () => {
  const speaker = { memid: 'B', mem_type: 1, mem_device_type: DeviceType.application };
  const list = people(SELF, { ...speaker, audio_status: DeviceStatus.on });
  await somebodyAt('inMeeting', { ...HERE, '/participants': list });
  const { engine } = here().roomClient;
  here().roomClient.getMember('B').joinCount.value = 1;
  const refresh = vi.spyOn(webSocketManager, 'replaceSocket').mockReturnValue();
  const enterAgain = vi.spyOn(engine, 'rejoin').mockResolvedValue();
  const told: string[] = [];
  here().events.on('notice', ({ text }) => told.push(text));
  engine.own.events.emit('lost', '摄像头已关闭，请重新打开');
  engine.events.emit('reconnected');
  await time.advance(100);
  expect([refresh.mock.calls.length, told]).toEqual([1, ['摄像头已关闭，请重新打开']]);
  await time.advance(15_000);
  expect(enterAgain).toHaveBeenCalledTimes(1);
});

test('with all muted whoever comes is muted, but not who was given the word since', async () => {
  const muted: CreateMeetModel = { ...CONF, settings: { is_mute_all: 1 } };
  await somebodyAt('inMeeting');
  const mute = vi.spyOn(here().roomClient.engine.own, 'muteMyAudio');
  const reloads = async (details: CreateMeetModel) => {
    answer({ ...HERE, '/U': data(details) });
    void reload(here(), 'seq');
    await time.advance(0);
    return mute.mock.calls.length;
  };
  expect([await reloads(CONF), await reloads(muted), await reloads(muted)]).toEqual([0, 1, 1]);
  // they return from a group that they could not enter
  const letsBack: Rooms = ({ uuid }) =>
    uuid === 'U' ? data({ conf: muted, mem: SELF, join_param: { join_type: JoinType.join } }) : ELSEWHERE;
  answer({ ...ZONE, ...HERE, '/U': data(muted), '/conferences/join': letsBack });
  void here().joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  expect([where(), entered.at(-1)]).toMatchObject([['U', inside], { microphoneOn: true }]);
});

test('who was host before an outage, in which all were muted, is muted as well', async () => {
  const numbered = (mem_seq: number, role: number) => data({ mem_seq, memlist: [{ ...SELF, role }] });
  const details = { ...CONF, conf_seq: 1, settings: { is_mute_all: 0 } };
  await somebodyAt('inMeeting', { '/participants': numbered(1, 1), '/U': data(details) });
  const mute = vi.spyOn(here().roomClient.engine.own, 'muteMyAudio');
  const handsOver = { event: 'user.role_changed', mem_seq: 2, payload: { memlist: [{ ...SELF, role: 3 }] } };
  const mutesAll = { event: 'conf.setting_changed', seq: 2, payload: { settings: { is_mute_all: 1 } } };
  answer({
    ...HERE,
    '/msg': ({ sort }: Record<string, unknown>) =>
      data({ content: { ...(sort === 'content.seq' ? mutesAll : handsOver), uuid: 'U' } }),
    '/participants': numbered(2, 3),
    '/U': data({ ...details, conf_seq: 2, settings: { is_mute_all: 1 } }),
  });
  await returns();
  expect(mute).toHaveBeenCalledTimes(1);
});

test('who is sent to the waiting room waits there, and will return with what was on last', async () => {
  await somebodyAt('inMeeting');
  const payload = { conf: CONF, mem: SELF, join_param: UNMUTED };
  here().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  await time.advance(0);
  expect(here().stage.value).toEqual(atTheDoor);
  here().inbox.receive([{ event: 'require.join_meeting', payload }]);
  await time.advance(1000);
  expect([where(), entered.at(-1)]).toMatchObject([['U', inside], { microphoneOn: true, cameraOn: false }]);
});

test('who starts a meeting is its host also where the service says so only once the media room is open', async () => {
  answer({ ...ZONE, ...HERE });
  sfu = () => {
    const host = people({ ...SELF, role: 1 });
    answer({ ...ZONE, '/participants': host, '/U': data({ ...CONF, settings: { is_lock: 1 } }) });
    return 'connected';
  };
  meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.create } }, openRoom);
  await time.advance(1000);
  expect([here().selfMember.isHost, here().settings.value.is_lock]).toEqual([true, 1]);
});

test('a share that has ended with its media room is over for the others too', async () => {
  answer({ ...ZONE, ...HERE, '/participants': people({ ...SELF, share_status: 1 }) });
  meetingSession = comesIn({ conf: CONF, join_param: { join_type: JoinType.join } }, openRoom);
  const begin = vi.spyOn(here().roomClient.engine.own, 'publishPrepared');
  await time.advance(1000);
  expect(begin).toHaveBeenCalledWith(sources.screen, true);
});

test('the own record follows the own camera, whatever the push channel tells', async () => {
  await somebodyAt('inMeeting');
  const camera = here().roomClient.engine.own.cwebcam as Signal<unknown>;
  const isSeen = [{}, undefined].map((value) => {
    camera.value = value;
    return here().selfMember.isCameraOpen;
  });
  expect(isSeen).toEqual([true, false]);
});

test('a guest on the phone whom the SFU announces first is told with their name, and there until they hang up', async () => {
  await somebodyAt('inMeeting');
  const joined: string[] = [];
  here().events.on('memberJoined', ({ username }) => joined.push(username));
  const { events } = here().roomClient.engine.signalClient;
  const name = () => here().members.getMemberModel('P')?.username;
  events.emit('newPhone', { memid: 'P' });
  expect([name(), joined]).toEqual(['P', []]);
  const memlist = [{ memid: 'P', mem_type: 1, mem_device_type: 2, username: '王五' }];
  for (const mem_seq of [2, 3])
    here().inbox.receive([{ event: 'user.joined', uuid: 'U', mem_seq, payload: { memlist } }]);
  expect(joined).toEqual(['王五']);
  events.emit('newPhone', { memid: 'P' });
  const names = [1, 2].map((status) => {
    events.emit('phoneStatus', { memid: 'P', status });
    return name();
  });
  expect(names).toEqual(['王五', undefined]);
});

test('removes a phone member who left before the SFU announced them', async () => {
  await somebodyAt('inMeeting');
  here().roomClient.engine.signalClient.events.emit('newPhone', { memid: 'P' });
  await time.advance(6000);
  expect(here().members.getMemberModel('P')).toBeUndefined();
});

test('while nothing can be loaded, only what has a number waits', async () => {
  await somebodyAt('inMeeting');
  answer({});
  await returns(1000);
  here().inbox.receive([
    { event: 'user.left', uuid: 'U', mem_seq: 2, payload: { memlist: [SELF] } },
    { event: 'conf.chat_msg', uuid: 'U', payload: { chat_msgs: [{ msg_to_type: 1 }] } },
  ]);
  expect(here().chat.meetingChatList.value).toHaveLength(1);
  expect(here().members.memberList.value).toHaveLength(1);
  here().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  expect(here().stage.value).toMatchObject({ why: 'ended' });
});

test('who is in a group learns from any reload which groups there are, and that the discussion is over', async () => {
  await sitsInGroup({});
  for (const state of [GroupState.running, GroupState.ended]) {
    const group = { state, group_list_info: [{ uuid: 'G', name: '一组' }] };
    answer({ ...HERE, '/G': data(inGroup), '/U': data({ ...CONF, group }) });
    void reload(here(), 'seq');
    await time.advance(0);
    expect(here().groups.isGroupOver.value).toBe(state === GroupState.ended);
  }
  expect(here().groups.getGroupInfo('G')?.name).toBe('一组');
});

test('however often the push channel returns, a list that nobody answers is asked for once at a time', async () => {
  await somebodyAt('inMeeting');
  let asked = 0;
  const count = () => void asked++;
  answer({ '/participants': count, '/U': count });
  for (let times = 0; times < 5; times++) await returns();
  asked = 0;
  await time.advance(30_000);
  expect(asked).toBeLessThan(30);
});

test('one member record that cannot be read costs nobody else', async () => {
  await somebodyAt('inMeeting');
  answer({
    '/participants': people(SELF, { memid: 'A', username: 5 as never }, { memid: 'B', mem_type: 1 }),
  });
  void reload(here(), 'mem_seq');
  await time.advance(0);
  expect(here().members.memberList.value.map(({ memid }) => memid)).toEqual(['self', 'B']);
});

test('a phone whose camera went on unheard is seen again once its record is loaded', async () => {
  await somebodyAt('inMeeting');
  const setPaused = vi.spyOn(here().roomClient.cameraViews, 'setPaused');
  for (const video_status of [2, 1]) {
    answer({ '/participants': people(SELF, { memid: 'A', mem_type: 1, mem_device_type: 3, video_status }) });
    void reload(here(), 'mem_seq');
    await time.advance(0);
  }
  expect(setPaused.mock.calls).toEqual([
    ['A', true],
    ['A', false],
  ]);
});

test('who shares gives way to a share that is fetched late, if it still runs', async () => {
  await somebodyAt('inMeeting');
  const { members, share, inbox } = here();
  members.add([{ memid: 'A' }]);
  here().changeSettings({ share_priviledge_type: 3 });
  const stop = vi.spyOn(share, 'endByOthers');
  const message = (mem_seq: number, event: string, share_status: number, memid = 'A') => ({
    event,
    mem_seq,
    uuid: 'U',
    payload: { memlist: [{ memid, share_status, share_type: 2 }] },
  });
  const started = message(2, 'user.share_started', 1);
  const stopped = message(3, 'user.share_stoped', 0);
  answer({ '/msg': data(...[started, stopped].map((content) => ({ content }))) });
  inbox.receive([stopped]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  // of two who start at one time the later one goes on
  const own = message(5, 'user.share_started', 1, 'self');
  inbox.receive([message(4, 'user.share_started', 1), own]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  inbox.receive([message(6, 'user.share_stoped', 0), message(7, 'user.share_started', 1)]);
  await time.advance(0);
  expect(stop).toHaveBeenCalledTimes(1);
});

test('whose share was taken over ends it, also if they hear of that when the other one is over', async () => {
  await somebodyAt('inMeeting');
  const { members, share, inbox, roomClient } = here();
  members.add([{ memid: 'A' }]);
  members.update([{ ...SELF, share_status: 1 }]);
  here().changeSettings({ share_priviledge_type: 3 });
  const own = { appData: { mediaStatus: { share_type: 1 } } };
  (roomClient.engine.own.cscreen as Signal<unknown>).value = own;
  const stop = vi.spyOn(share, 'endByOthers');
  const news = [
    ['user.share_started', 'A', 1],
    ['user.share_stoped', 'self', 0],
    ['user.share_stoped', 'A', 0],
  ] as const;
  const messages = news.map(([event, memid, share_status], index) => ({
    event,
    mem_seq: index + 2,
    uuid: 'U',
    payload: { memlist: [{ memid, share_status }] },
  }));
  answer({ '/msg': data(...messages.map((content) => ({ content }))) });
  inbox.receive(messages.slice(-1));
  await time.advance(0);
  expect(stop).toHaveBeenCalledTimes(1);
});

test.each([
  ['A', 3, true],
  ['self', 3, false],
  ['A', 0, false],
])(
  'of two who have shared during an outage the later one goes on: %s, unless all may: %i',
  async (later, rule, isTaken) => {
    await somebodyAt('inMeeting');
    const { members, share } = here();
    members.add([{ memid: 'A' }]);
    const stop = vi.spyOn(share, 'endByOthers').mockImplementation(() => {});
    const takesOver = data({ ...CONF, settings: { share_priviledge_type: rule } });
    const both = [SELF, { memid: 'A', mem_type: 1 }].map((one) => ({ ...one, share_status: 1 }));
    const sharing = data({ mem_seq: 3, memlist: both });
    const started = [later === 'A' ? 'self' : 'A', later].map((memid, index) => {
      const payload = { memlist: [{ memid, share_status: 1 }] };
      return { content: { event: 'user.share_started', mem_seq: index + 2, uuid: 'U', payload } };
    });
    here().changeSettings({ share_priviledge_type: rule });
    answer({ '/U': takesOver, '/participants': sharing, '/msg': data(...started) });
    await returns();
    expect(stop.mock.calls.length > 0).toBe(isTaken);
  },
);

test('who is in which group is known also when they were made while the meeting was loaded', async () => {
  await somebodyAt('inMeeting');
  answer({ ...HERE, '/U': BUSY });
  await returns(0);
  const grouped = people({ ...SELF, group_uuid: 'G' });
  answer({ '/participants': grouped, '/U': data({ ...CONF, conf_seq: 1 }) });
  here().inbox.receive([{ event: 'conf.group_open', uuid: 'U', seq: 1 }]);
  await time.advance(3000);
  expect(here().selfMember.group_uuid).toBe('G');
});

test('a discussion that has ended while its groups were loaded does not run on', async () => {
  await somebodyAt('inMeeting');
  answer({ ...HERE, '/U': data({ uuid: 'U', conf_seq: 2, group: { state: GroupState.ended } }) });
  here().inbox.receive([
    { event: 'conf.group_open_start', uuid: 'U', seq: 1, payload: { start_time: 1 } },
    { event: 'conf.group_close', uuid: 'U', seq: 2 },
  ]);
  await time.advance(0);
  expect(here().groups.group.value?.state).toBe(GroupState.ended);
});

test.each([true, false])('who was warned, and moved, hears that time is up: %s', async (timedOut) => {
  await somebodyAt('inMeeting');
  here().inbox.receive([{ event: 'conf.soon_end', uuid: 'U', seq: 1 }]);
  if (!timedOut) here().confirmTimeoutWarning();
  here().inbox.receive([{ event: 'conf.soon_end', uuid: 'U', seq: 2 }]);
  answer({ ...ZONE, ...HERE, '/G': data({ ...CONF, uuid: 'G' }), '/conferences/join': letsAll });
  void here().joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  expect(where()).toEqual(['G', inside]);
  here().ended();
  expect(here().stage.value).toMatchObject({ timedOut });
});

test('who was away learns that the meeting is recorded, once for each recording', async () => {
  await somebodyAt('inMeeting');
  const { recording } = here();
  const shown: boolean[] = [];
  for (const cloud_recording_status of [0, 1, 1, 0, 1, 0, 1]) {
    answer({ ...HERE, '/U': data({ uuid: 'U', cloud_recording_status }) });
    void reload(here(), 'seq');
    await time.advance(0);
    shown.push(recording.isNoticeOpen.value);
    // the second time nothing is recorded in the cloud
    if (shown.length === 2 || shown.length === 6) recording.closeNotice();
  }
  expect(shown).toEqual([false, true, false, false, true, false, true]);
});

const missed = data({
  content: { event: 'user.joined', uuid: 'U', mem_seq: 2, payload: { memlist: [{ memid: 'B' }] } },
});
test.each([
  ['inMeeting', 'nothing was missed', { '/msg': data() }, inside, 'self'],
  ['inMeeting', 'a message was missed', { '/msg': missed }, inside, 'selfB'],
  [
    'inMeeting',
    'the person was sent to wait',
    { '/msg': NOT_HERE, '/participants': WAITS },
    atTheDoor,
    'self',
  ],
  [
    'inMeeting',
    'the service refuses alone',
    { '/msg': NOT_HERE, '/participants': people(SELF) },
    inside,
    'self',
  ],
  ['inMeeting', 'there is no network', {}, inside, 'self'],
  ['waitingRoom', 'the person still waits', { '/participants': WAITS }, atTheDoor, 'self'],
  ['waitingRoom', 'the person was let in', { ...ZONE, ...HERE }, inside, 'self'],
] as const)('a silent push line is replaced, %s: %s', async (name, _, answers, stage, there) => {
  const refresh = vi.spyOn(webSocketManager, 'replaceSocket').mockReturnValue();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  await somebodyAt(name, { ...HERE, ...(name === 'waitingRoom' && { '/participants': WAITS }) });
  await time.advance(25_000);
  answer(answers);
  expect(refresh).not.toHaveBeenCalled();
  await time.advance(10_000);
  expect(refresh).toHaveBeenCalledTimes(1);
  expect(here().stage.value).toEqual(stage);
  expect(
    here()
      .members.memberList.value.map(({ memid }) => memid)
      .join(''),
  ).toBe(there);
});

test('what was missed is asked for also while other pushes arrive', async () => {
  const refresh = vi.spyOn(webSocketManager, 'replaceSocket');
  await somebodyAt('inMeeting', { ...HERE, '/msg': missed });
  for (let times = 0; times < 5; times++) {
    webSocketManager.events.emit('messages', []);
    await time.advance(9000);
  }
  expect(here().members.getMemberModel('B')).toBeDefined();
  expect(refresh).not.toHaveBeenCalled();
});

test('a service that numbers nothing is not asked what was missed', async () => {
  await somebodyAt('inMeeting', { ...HERE, '/participants': data({ memlist: [SELF] }) });
  answer({ '/msg': missed });
  await time.advance(60_000);
  expect(here().members.memberList.value).toHaveLength(1);
});
