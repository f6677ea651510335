import type { Signal } from '@preact/signals';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CreateMeetSucModel, GroupState, JoinType } from '../api/records/meeting';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import type { Entry, Meeting } from './Meeting';
import { webSocketManager } from './push/WebSocketManager';
import { reload } from './reload';
import { answer, data, people, SELF } from './service.testing';
import { aMeeting, emptyRoom } from './testing';

let meeting: Meeting;
let time: TestTime;
beforeEach(() => {
  AppConfig.api = 'http://localhost';
  time = new TestTime();
});
afterEach(() => {
  meeting.leaveMeeting();
  expect(time.waiting).toBe(0);
  clock.use();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const GONE = { result: 303001, msg: '会议不存在' };
const NOT_HERE = { result: 303403, msg: '您不在该会议中' };

/** Somebody who is in the meeting with an open microphone, or waits to be let in. `told` is what the service says of them. */
async function somebodyAt(name: 'inMeeting' | 'waitingRoom', from?: Meeting, told: object = people(SELF)) {
  const enter = vi.fn();
  const roomClient = emptyRoom();
  const join_type = name === 'inMeeting' ? JoinType.create : JoinType.waitingRoom;
  const conf = { uuid: 'U', accid: '', conf_type: 1, capacity: 9 };
  meeting = aMeeting({ conf, join_param: { join_type } }, { enter, openRoom: () => roomClient }, from);
  answer({
    '/create-conference': data({ wss_url: 'W' }),
    '/participants': told,
    '/U': data({ uuid: 'U', conf_type: 1 }),
  });
  meeting.start();
  await time.advance(1000);
  expect(meeting.stage.value.name).toBe(name);
  (roomClient.engine.own.isMyAudioMuted as Signal<boolean>).value = false;
  return { enter, roomClient };
}

/** The push channel returns, and what was missed is made up for. */
async function returns() {
  webSocketManager.events.emit('connected');
  await time.advance(0);
}

const IN = { join_param: { join_type: JoinType.join } };
const WAITS = { mem: { mem_type: 3 }, join_param: { join_type: JoinType.waitingRoom } };

test.each([
  ['waitingRoom', 'still waits', people({ ...SELF, mem_type: 3 }), undefined, undefined],
  ['waitingRoom', 'was let in', people(SELF), IN, undefined],
  ['waitingRoom', 'whose meeting is over', GONE, undefined, '会议已结束'],
  ['waitingRoom', 'was removed', NOT_HERE, undefined, '您已不在等待室中'],
  ['inMeeting', 'is still in', people(SELF), undefined, undefined],
  ['inMeeting', 'was sent to wait', people({ ...SELF, mem_type: 3 }), WAITS, undefined],
  ['inMeeting', 'was removed', people({ memid: 'B', mem_type: 1 }), undefined, '网络原因，已断开会议'],
] as const)(
  'after an outage somebody at %s who %s goes where they belong',
  async (name, _, list, next, message) => {
    const { enter } = await somebodyAt(name);
    answer({ '/participants': list, '/U': data({ uuid: 'U' }) });
    await returns();
    expect(enter).toHaveBeenCalledTimes(next ? 1 : 0);
    if (next) expect(enter.mock.calls[0]![0]).toMatchObject(next);
    expect(meeting.stage.value).toMatchObject(message ? { name: 'over', message } : { name });
  },
);

test.each([people({ memid: 'H', mem_type: 1 }), NOT_HERE])(
  'who waits goes on waiting where only those inside are told who is there',
  async (nothing) => {
    const { enter } = await somebodyAt('waitingRoom', undefined, nothing);
    const renew = vi.spyOn(webSocketManager, 'renew').mockReturnValue();
    webSocketManager.socketStatus.value = 'connected';
    await time.advance(60_000);
    expect(renew).not.toHaveBeenCalled();
    answer({ '/participants': nothing, '/U': NOT_HERE });
    await returns();
    expect(meeting.stage.value.name).toBe('waitingRoom');
    answer({ '/participants': people(SELF), '/U': data({ uuid: 'U' }) });
    await returns();
    expect(enter.mock.calls[0]![0]).toMatchObject(IN);
  },
);

test('who was sent from a group to the waiting room, and could not hear it, stands there', async () => {
  const { enter } = await somebodyAt('inMeeting');
  meeting.setInfo({ uuid: 'U', conf_type: 5, group: { master_uuid: 'M' } });
  answer({
    '/M/participants': people({ ...SELF, mem_type: 3 }),
    '/M': data({ uuid: 'M' }),
    '/U/participants': NOT_HERE,
    '/U': data({ uuid: 'U', conf_type: 5, group: { master_uuid: 'M' } }),
  });
  await returns();
  expect(enter.mock.calls).toMatchObject([[{ ...WAITS, conf: { uuid: 'M' } }, {}]]);
});

const BUSY = { result: 500, msg: '繁忙' };
const ELSEWHERE = { result: 303055, msg: '您不能加入该讨论组' };
const G = { uuid: 'G', name: '一组' };
const toG = { name: 'connecting', to: 'group', groupName: '一组' };
const lets = (uuid: string, join_type = JoinType.join) =>
  data({ conf: { uuid, conf_type: 1 }, join_param: { join_type } });

/** Somebody is in the main meeting, whose password is 123, and `rooms` tells whom the service lets into which. */
async function movesToG(rooms: (asked: Record<string, unknown>) => object | undefined) {
  const { enter } = await somebodyAt('inMeeting');
  meeting.changeInfo({ password: '123' });
  answer({ '/conferences/join': rooms });
  void meeting.joinMeetingGroupDiscussion(G);
  await time.advance(1000);
  return enter;
}

test.each<[string, (asked: Record<string, unknown>) => object | undefined]>([
  ['that knows them still', ({ uuid, memid }) => (uuid === 'U' && memid === 'self' ? lets('U') : ELSEWHERE)],
  [
    'that knows them no more',
    ({ uuid, password }) => (uuid === 'U' && password === '123' ? lets('U') : ELSEWHERE),
  ],
])('who is refused another room returns to the one they came from, %s, and learns why', async (_, rooms) => {
  const enter = await movesToG(rooms);
  expect(enter.mock.calls).toMatchObject([
    [
      { conf: { uuid: 'U' }, join_param: { join_type: JoinType.join, is_audio_off: 0 } },
      { muteOnJoin: false, videoOffOnJoin: true, readyNotice: '您不能加入该讨论组' },
    ],
  ]);
});

test.each<[string, object, string]>([
  ['the zone server refuses', BUSY, '繁忙'],
  ['the SFU refuses', data({ wss_url: 'W' }), ''],
])('who can not come into the room that let them in returns, as %s', async (_, zone, told) => {
  let enter = await movesToG(({ uuid }) => lets(String(uuid)));
  const [reply, entry] = enter.mock.calls[0]!;
  expect(entry).toMatchObject({ connecting: toG, readyNotice: '您已加入一个讨论组' });
  const roomClient = emptyRoom();
  (roomClient.engine.connectionState as Signal<string>).value = 'disconnected';
  enter = vi.fn();
  meeting = aMeeting(reply, { enter, openRoom: () => roomClient }, meeting, entry);
  answer({ '/conferences/join': ({ uuid }) => lets(String(uuid)), '/join-conference': zone });
  meeting.start();
  await time.advance(1000);
  expect(enter.mock.calls).toMatchObject([
    [{ conf: { uuid: 'U' } }, { muteOnJoin: false, readyNotice: told }],
  ]);
});

test('a zone server that is busy for some time throws nobody out', async () => {
  const { enter } = await somebodyAt('inMeeting');
  const rooms: string[] = [];
  const entersNext = (reply: CreateMeetSucModel, entry: Entry) => {
    rooms.push(reply.conf?.uuid ?? '');
    meeting = aMeeting(reply, { enter: entersNext }, meeting, entry);
    meeting.start();
  };
  enter.mockImplementation(entersNext);
  const letsIn = { '/conferences/join': ({ uuid }: Record<string, unknown>) => lets(String(uuid)) };
  answer({ ...letsIn, '/join-conference': BUSY });
  void meeting.joinMeetingGroupDiscussion(G);
  await time.advance(10_000);
  expect(meeting.stage.value).toMatchObject({ name: 'connecting', to: 'mainMeeting' });
  answer({
    ...letsIn,
    '/join-conference': data({ wss_url: 'W' }),
    '/participants': people(SELF),
    '/U': data({ uuid: 'U', conf_type: 1 }),
  });
  await time.advance(3000);
  expect([rooms.slice(0, 3), meeting.uuid]).toEqual([['G', 'U', 'U'], 'U']);
  expect(meeting.stage.value.name).toBe('inMeeting');
});

test.each([
  ['会议已结束', GONE],
  ['会议断开连接,000003', people(SELF)],
])('who is not let into the media room learns whether the meeting has ended: %s', async (message, told) => {
  const roomClient = emptyRoom();
  (roomClient.engine.connectionState as Signal<string>).value = 'disconnected';
  const conf = { uuid: 'U', conf_type: 1 };
  meeting = aMeeting({ conf, join_param: { join_type: JoinType.join } }, { openRoom: () => roomClient });
  answer({ '/join-conference': data({ wss_url: 'W' }), '/participants': told, '/U': data(conf) });
  meeting.start();
  await time.advance(3000);
  expect(meeting.stage.value).toMatchObject({ name: 'over', message });
});

test('nobody waits for a room that does not answer: a step back leads to the one before', async () => {
  const enter = await movesToG(({ uuid }) => (uuid === 'U' ? lets('U') : undefined));
  expect(meeting.stage.value).toMatchObject(toG);
  meeting.turnBack();
  await time.advance(1000);
  expect(enter.mock.calls).toMatchObject([[{ conf: { uuid: 'U' } }, { muteOnJoin: false }]]);
});

test('nor for an SFU that keeps silent', async () => {
  let enter = await movesToG(({ uuid }) => lets(String(uuid)));
  const [reply, entry] = enter.mock.calls[0]!;
  const openRoom = () => Object.assign(emptyRoom(), { joinMeetingWithParams: () => new Promise(() => {}) });
  enter = vi.fn();
  meeting = aMeeting(reply, { enter, openRoom }, meeting, entry);
  answer({
    '/conferences/join': ({ uuid }) => lets(String(uuid)),
    '/join-conference': data({ wss_url: 'W' }),
  });
  meeting.start();
  await time.advance(3000);
  meeting.turnBack();
  await time.advance(0);
  expect(enter.mock.calls).toMatchObject([[{ conf: { uuid: 'U' } }, { muteOnJoin: false }]]);
});

test('a meeting that ends while somebody is between its rooms is over', async () => {
  await movesToG(() => GONE);
  expect(meeting.stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
});

test('who is between two rooms is not missed in the one they have left', async () => {
  await somebodyAt('inMeeting');
  answer({ '/participants': NOT_HERE, '/U': data({ uuid: 'U' }) });
  void meeting.joinMeetingGroupDiscussion({ uuid: 'G', name: '一组' });
  await returns();
  expect(meeting.stage.value).toMatchObject({ name: 'connecting', to: 'group' });
});

test('whom the host mutes on the way in arrives muted', async () => {
  const joinMeetingWithParams = vi.fn(async (_options: object) => {});
  const openRoom = () => Object.assign(emptyRoom(), { joinMeetingWithParams });
  const join_param = { join_type: JoinType.join, is_audio_off: 0, is_video_off: 0 };
  meeting = aMeeting({ conf: { uuid: 'U', conf_type: 1 }, join_param }, { openRoom }, undefined, {
    muteOnJoin: false,
    videoOffOnJoin: false,
    connecting: { name: 'connecting', to: 'meeting' },
  });
  answer({
    '/join-conference': data({ wss_url: 'W' }),
    '/participants': people(SELF),
    '/U': data({ uuid: 'U' }),
  });
  meeting.start();
  meeting.own.onHostRequireMute();
  await time.advance(1000);
  expect(joinMeetingWithParams.mock.calls[0]![0]).toMatchObject({ microphoneOn: false, cameraOn: true });
});

test('a meeting that ends while somebody comes in is over for them, unless it has begun anew', async () => {
  const openRoom = () => Object.assign(emptyRoom(), { joinMeetingWithParams: () => new Promise(() => {}) });
  meeting = aMeeting({ conf: { uuid: 'U', conf_type: 1 }, join_param: { join_type: 0 } }, { openRoom });
  const running = { '/participants': people(SELF), '/U': data({ uuid: 'U' }) };
  answer({ '/join-conference': data({ wss_url: 'W' }), ...running });
  meeting.start();
  const hearsTheEnd = () => {
    meeting.inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
    return time.advance(1000);
  };
  await hearsTheEnd();
  expect(meeting.stage.value.name).toBe('connecting');
  answer({ ...running, '/participants': GONE });
  await hearsTheEnd();
  expect(meeting.stage.value).toMatchObject({ why: 'ended', message: '会议已结束', timedOut: false });
});

/** The SFU closes the media room, while the service still has the person in the meeting. */
async function isReleased({ engine }: RoomClientRepository) {
  engine.isReleased = true;
  engine.events.emit('released');
  await time.advance(3000);
}

test.each([
  ['connected', '您已在别处入会或被移出会议'],
  ['reconnecting', '网络原因，已断开会议'],
] as const)('who is out when the SFU closes the media room learns why: %s', async (state, message) => {
  const { roomClient } = await somebodyAt('inMeeting');
  answer({ '/participants': NOT_HERE, '/U': NOT_HERE });
  (roomClient.engine.connectionState as Signal<string>).value = state;
  await isReleased(roomClient);
  expect(meeting.stage.value).toMatchObject({ name: 'over', message });
});

test('the push channel has three seconds to say why the media room was closed', async () => {
  const { enter, roomClient } = await somebodyAt('inMeeting');
  const closed = isReleased(roomClient);
  meeting.inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  await closed;
  expect(enter).not.toHaveBeenCalled();
  expect(meeting.stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
});

test.each([
  [58_000, 0, { name: 'over', message: '您已在别处入会或被移出会议' }],
  [60_000, 1, { name: 'inMeeting' }],
])('a media room that closes is opened anew, once a minute: %i ms', async (ms, times, stage) => {
  const first = await somebodyAt('inMeeting');
  await isReleased(first.roomClient);
  expect(first.enter.mock.calls).toMatchObject([[IN, { muteOnJoin: false }]]);
  const second = await somebodyAt('inMeeting', meeting);
  await time.advance(ms);
  await isReleased(second.roomClient);
  expect(second.enter).toHaveBeenCalledTimes(times);
  expect(meeting.stage.value).toMatchObject(stage);
});

test('who is refused when the media room is opened anew tries again for some time', async () => {
  const { enter, roomClient } = await somebodyAt('inMeeting');
  const isRefused = (reply: CreateMeetSucModel, entry: Entry) => {
    const closed = emptyRoom();
    (closed.engine.connectionState as Signal<string>).value = 'disconnected';
    meeting = aMeeting(reply, { enter: isRefused, openRoom: () => closed }, meeting, entry);
    meeting.start();
  };
  enter.mockImplementation(isRefused);
  const conf = { uuid: 'U', conf_type: 1 };
  answer({ '/join-conference': data({ wss_url: 'W' }), '/participants': people(SELF), '/U': data(conf) });
  await isReleased(roomClient);
  await time.advance(20_000);
  expect([meeting.stage.value.name, meeting.entry.muteOnJoin]).toEqual(['connecting', false]);
  await time.advance(20_000);
  expect(meeting.stage.value).toMatchObject({ name: 'over', message: '网络原因，已断开会议' });
});

test('who is sent to the waiting room waits there, and will return with what was on last', async () => {
  const { enter } = await somebodyAt('inMeeting');
  const payload = { conf: { uuid: 'U' }, mem: SELF, join_param: { join_type: JoinType.join } };
  meeting.inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  expect(enter.mock.calls[0]).toMatchObject([
    { join_param: { join_type: JoinType.waitingRoom } },
    { muteOnJoin: false, videoOffOnJoin: true },
  ]);
});

test('while nothing can be loaded, only what has a number waits', async () => {
  await somebodyAt('inMeeting');
  answer({});
  await returns();
  meeting.inbox.receive([
    { event: 'user.left', uuid: 'U', mem_seq: 2, payload: { memlist: [SELF] } },
    { event: 'conf.chat_msg', uuid: 'U', payload: { chat_msgs: [{ msg_to_type: 1 }] } },
  ]);
  expect(meeting.chat.meetingChatList.value).toHaveLength(1);
  expect(meeting.members.memberList.value).toHaveLength(1);
  meeting.inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  expect(meeting.stage.value).toMatchObject({ why: 'ended' });
});

test('who is in a group learns from any reload which groups there are, and that the discussion is over', async () => {
  const conf = { uuid: 'U', conf_type: 5, group: { state: GroupState.running, master_uuid: 'M' } };
  meeting = aMeeting({ conf });
  const told = vi.fn();
  meeting.events.on('MeetingGroupOrGroupMemberChange', told);
  for (const state of [GroupState.running, GroupState.ended, GroupState.ended]) {
    const group = { state, group_list_info: [{ uuid: 'U', name: '一组' }] };
    answer({ '/U': data(conf), '/M': data({ uuid: 'M', group }) });
    await reload(meeting, 'seq');
  }
  expect(meeting.groups.getGroupInfo('U')?.name).toBe('一组');
  expect(told).toHaveBeenCalledTimes(1);
});

test('one member record that cannot be read costs nobody else', async () => {
  await somebodyAt('inMeeting');
  answer({
    '/participants': people(SELF, { memid: 'A', username: 5 as never }, { memid: 'B', mem_type: 1 }),
  });
  void reload(meeting, 'mem_seq');
  await time.advance(0);
  expect(meeting.members.memberList.value.map(({ memid }) => memid)).toEqual(['self', 'B']);
});

test('a phone whose camera went on unheard is seen again once its record is loaded', async () => {
  const { roomClient } = await somebodyAt('inMeeting');
  const setPaused = vi.spyOn(roomClient.cameraViews, 'setPaused');
  for (const video_status of [2, 1]) {
    answer({ '/participants': people(SELF, { memid: 'A', mem_type: 1, mem_device_type: 3, video_status }) });
    void reload(meeting, 'mem_seq');
    await time.advance(0);
  }
  expect(setPaused.mock.calls).toEqual([
    ['A', true],
    ['A', false],
  ]);
});

test('who shares gives way to a share that is fetched late, if it still runs', async () => {
  await somebodyAt('inMeeting');
  meeting.members.add([{ memid: 'A' }]);
  meeting.changeSettings({ share_priviledge_type: 3 });
  const stop = vi.spyOn(meeting.share, 'endByOthers');
  const message = (mem_seq: number, event: string, share_status: number, memid = 'A') => ({
    event,
    mem_seq,
    uuid: 'U',
    payload: { memlist: [{ memid, share_status, share_type: 2 }] },
  });
  const started = message(2, 'user.share_started', 1);
  const stopped = message(3, 'user.share_stoped', 0);
  answer({ '/msg': data(...[started, stopped].map((content) => ({ content }))) });
  meeting.inbox.receive([stopped]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  // of two who start at one time the later one goes on
  const own = message(5, 'user.share_started', 1, 'self');
  meeting.inbox.receive([message(4, 'user.share_started', 1), own]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  meeting.inbox.receive([message(6, 'user.share_stoped', 0), message(7, 'user.share_started', 1)]);
  await time.advance(0);
  expect(stop).toHaveBeenCalledTimes(1);
});

test('a discussion that has ended while its groups were loaded does not run on', async () => {
  await somebodyAt('inMeeting');
  answer({
    '/participants': people(SELF),
    '/U': data({ uuid: 'U', conf_seq: 2, group: { state: GroupState.ended } }),
  });
  meeting.inbox.receive([
    { event: 'conf.group_open_start', uuid: 'U', seq: 1, payload: { start_time: 1 } },
    { event: 'conf.group_close', uuid: 'U', seq: 2 },
  ]);
  await time.advance(0);
  expect(meeting.groups.group.value?.state).toBe(GroupState.ended);
});

test('who was warned that the time is nearly up, and has moved since, hears it when the meeting ends', async () => {
  await somebodyAt('inMeeting');
  meeting.inbox.receive([{ event: 'conf.soon_end', uuid: 'U', seq: 1 }]);
  const before = meeting;
  await somebodyAt('inMeeting', before);
  before.leaveMeeting();
  meeting.ended();
  expect(meeting.stage.value).toMatchObject({ timedOut: true });
});

test('who was away learns that the meeting is recorded, once for each recording', async () => {
  await somebodyAt('inMeeting');
  const { recording } = meeting;
  const shown: boolean[] = [];
  for (const cloud_recording_status of [0, 1, 1, 0, 1, 0]) {
    answer({ '/U': data({ uuid: 'U', cloud_recording_status }) });
    await reload(meeting, 'seq');
    shown.push(recording.isNoticeOpen.value);
    if (shown.length === 2) recording.closeNotice();
  }
  expect(shown).toEqual([false, true, false, false, true, false]);
});

const missed = data({ content: { event: 'user.left', mem_seq: 2 } });
test.each([
  ['inMeeting', 'nothing was missed', { '/msg': data() }, 0],
  ['inMeeting', 'a message was missed', { '/msg': missed }, 1],
  ['inMeeting', 'the person was removed', { '/msg': NOT_HERE, '/participants': NOT_HERE }, 1],
  ['inMeeting', 'the service refuses alone', { '/msg': NOT_HERE, '/participants': people(SELF) }, 0],
  ['inMeeting', 'there is no network', {}, 0],
  ['waitingRoom', 'the person still waits', { '/participants': people({ ...SELF, mem_type: 3 }) }, 0],
  ['waitingRoom', 'the person was let in', { '/participants': people(SELF) }, 1],
] as const)('a silent push connection, %s: %s', async (name, _, answers, connections) => {
  const renew = vi.spyOn(webSocketManager, 'renew').mockReturnValue();
  webSocketManager.socketStatus.value = 'connected';
  await somebodyAt(name);
  webSocketManager.events.emit('messages', []);
  answer(answers);
  await time.advance(29_999);
  expect(renew).not.toHaveBeenCalled();
  await time.advance(1);
  expect(renew).toHaveBeenCalledTimes(connections);
});
