import { batch, type Signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { GroupState, JoinType } from '../api/records/meeting';
import { DeviceStatus, DeviceType } from '../api/records/member';
import {
  BUSY,
  currentRoom,
  GROUP,
  GROUP_RECORD,
  IN_MEETING,
  join,
  joinResponse,
  joinUntil,
  joinUntilInGroup,
  MEETING,
  MEETING_OVER,
  media,
  NOT_A_MEMBER,
  OTHER_RESPONSES,
  overStage,
  REMOVED,
  reconnectPush,
  setUpMeetings,
  time,
  UNMUTED,
  USER_INSIDE,
  USER_MISSING,
  USER_WAITS,
  uuidAndStage,
  WAITING,
} from './joinedMeeting.testing';
import { webSocketManager } from './push/WebSocketManager';
import { reload } from './reload';
import { type Input, memberList, respond, SELF, success } from './service.testing';

setUpMeetings();

test.each<[string, 'inMeeting' | 'waitingRoom', object, object]>([
  ['is still waiting', 'waitingRoom', USER_WAITS, WAITING],
  ['was admitted', 'waitingRoom', memberList(SELF), IN_MEETING],
  ['was removed', 'waitingRoom', USER_MISSING, overStage('您已不在等待室中')],
  ['is no longer a member', 'waitingRoom', NOT_A_MEMBER, overStage('您已不在等待室中')],
  ['was waiting for a meeting that is over', 'waitingRoom', MEETING_OVER, overStage('会议已结束')],
  ['is still inside', 'inMeeting', memberList(SELF), IN_MEETING],
  ['was moved to the waiting room', 'inMeeting', USER_WAITS, WAITING],
  ['was removed', 'inMeeting', USER_MISSING, overStage('网络原因，已断开会议')],
  ['is no longer a member', 'inMeeting', NOT_A_MEMBER, overStage('网络原因，已断开会议')],
  ['was removed and may not return', 'inMeeting', REMOVED, overStage('主持人将您移出会议')],
  ['was in a meeting that is over', 'inMeeting', MEETING_OVER, overStage('会议已结束')],
  ['gets no list from a busy service', 'inMeeting', BUSY, IN_MEETING],
])(
  'after an outage, a user who %s (%s) is shown where the service lists them',
  async (_, name, list, stage) => {
    await joinUntil(
      name,
      name === 'inMeeting' ? USER_INSIDE : { ...USER_INSIDE, '/participants': USER_WAITS },
    );
    respond({ ...OTHER_RESPONSES, '/participants': list, '/U': success(MEETING) });
    await reconnectPush(7000);
    expect(currentRoom().stage.value).toMatchObject(stage);
  },
);

test('an unknown error means that the user was removed, unless they are still in the media room', async () => {
  await joinUntil('inMeeting');
  respond({ ...OTHER_RESPONSES, '/participants': { result: 1001 }, '/U': success(MEETING) });
  await reconnectPush(30_000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
  (currentRoom().roomClient.engine.connectionState as Signal<string>).value = 'reconnecting';
  await time.advance(15_000);
  expect(currentRoom().stage.value).toMatchObject(overStage('网络原因，已断开会议'));
});

test('keeps the user in the meeting after one wrong list or one error', async () => {
  await joinUntil('inMeeting');
  const once = (wrong: object) => {
    const responses = [wrong];
    return () => responses.pop() ?? memberList(SELF);
  };
  for (const wrong of [USER_MISSING, NOT_A_MEMBER, BUSY, MEETING_OVER]) {
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': once(wrong) });
    await reconnectPush();
    expect(currentRoom().stage.value).toEqual(IN_MEETING);
    expect(currentRoom().members.memberList.value.map(({ memid }) => memid)).toEqual(['self']);
  }
});

test('joins the waiting room once more if the host may have removed the user during an outage', async () => {
  respond({});
  join({ join_param: { join_type: JoinType.waitingRoom } });
  await time.advance(10_000);
  let joinCount = 0;
  const admit = ({ memid }: Input) => {
    if (memid) return NOT_A_MEMBER;
    joinCount++;
    const mem = { ...SELF, memid: 'new', mem_type: 3 };
    return success({ conf: MEETING, mem, join_param: { join_type: JoinType.waitingRoom } });
  };
  respond({
    ...OTHER_RESPONSES,
    '/participants': NOT_A_MEMBER,
    '/U': success(MEETING),
    '/conferences/join': admit,
  });
  await time.advance(300_000);
  expect([currentRoom().selfMember.memid, currentRoom().stage.value, joinCount]).toEqual(['new', WAITING, 1]);
});

test('notices at once that the service has removed the user without telling them', async () => {
  await joinUntil('inMeeting');
  respond({ ...OTHER_RESPONSES, '/U': success(MEETING), '/participants': USER_MISSING });
  const payload = { memlist: [{ memid: SELF.memid }] };
  currentRoom().inbox.receive([{ event: 'user.left', uuid: 'U', mem_seq: 2, payload }]);
  await time.advance(4000);
  expect(currentRoom().stage.value).toMatchObject(overStage('您已在别处入会或被移出会议'));
});

test('joins again if the waiting room no longer lists the user, but only once', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_WAITS });
  const mem = { ...SELF, memid: 'new', mem_type: 3 };
  const admit = () => {
    respond({ ...responses, '/participants': memberList(mem) });
    return success({ conf: MEETING, mem, join_param: { join_type: JoinType.waitingRoom } });
  };
  const responses = { ...OTHER_RESPONSES, '/U': success(MEETING), '/conferences/join': admit };
  respond({ ...responses, '/participants': USER_MISSING });
  await reconnectPush(10_000);
  expect([currentRoom().selfMember.memid, currentRoom().stage.value]).toEqual(['new', WAITING]);
  respond({ ...responses, '/participants': USER_MISSING });
  await reconnectPush(10_000);
  expect(currentRoom().stage.value).toMatchObject(overStage('您已不在等待室中'));
});

test('reports a leave if the user leaves while the waiting room is joined again', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_WAITS });
  const send = vi.spyOn(webSocketManager, 'sendJoinMessage');
  const admit = () => {
    currentRoom().leaveMeeting();
    return success({ conf: MEETING, mem: { ...SELF, memid: 'new', mem_type: 3 } });
  };
  respond({ ...OTHER_RESPONSES, '/participants': USER_MISSING, '/conferences/join': admit });
  await reconnectPush(10_000);
  expect(send).toHaveBeenLastCalledWith(expect.objectContaining({ tomemid: 'new', minfo: 'leave' }));
});

test.each<[string, object, unknown[]]>([
  ['to the main meeting', { '/U/participants': memberList(SELF) }, ['U', IN_MEETING]],
  ['to its waiting room', { '/U/participants': USER_WAITS }, ['U', WAITING]],
  [
    'to the main meeting if they are in no group',
    { '/U/participants': USER_MISSING, 'info/U/get': success(SELF) },
    ['U', IN_MEETING],
  ],
  [
    'out of the meeting, because the main meeting does not list them either',
    { '/U/participants': USER_MISSING },
    ['G', overStage('网络原因，已断开会议')],
  ],
])('if the group no longer lists the user, moves them %s', async (_, lists, expected) => {
  await joinUntilInGroup({ '/G/participants': NOT_A_MEMBER, '/G': NOT_A_MEMBER, ...lists });
  await reconnectPush(10_000);
  expect(uuidAndStage()).toMatchObject(expected);
});

test('moves a user to their group if the main meeting no longer lists them', async () => {
  const self = { ...SELF, group_uuid: 'G' };
  const split = { ...MEETING, group: { state: GroupState.running, group_list_info: [GROUP] } };
  await joinUntil('inMeeting', { '/participants': memberList(self), '/U': success(split) });
  const lists = {
    '/U/participants': USER_MISSING,
    '/U/get': success(self),
    '/G/participants': memberList(self),
  };
  respond({
    ...OTHER_RESPONSES,
    ...lists,
    '/conferences/join': joinResponse('G'),
    '/U': success(split),
    '/G': success(GROUP_RECORD),
  });
  await reconnectPush(10_000);
  expect(uuidAndStage()).toEqual(['G', IN_MEETING]);
});

const missed = success({
  content: { event: 'user.joined', uuid: 'U', mem_seq: 2, payload: { memlist: [{ memid: 'B' }] } },
});

test.each([
  ['inMeeting', 'nothing was missed', { '/msg': success() }, IN_MEETING, 'self'],
  ['inMeeting', 'a message was missed', { '/msg': missed }, IN_MEETING, 'selfB'],
  [
    'inMeeting',
    'the user was moved to the waiting room',
    { '/msg': NOT_A_MEMBER, '/participants': USER_WAITS },
    WAITING,
    'self',
  ],
  [
    'inMeeting',
    'the service rejects only the request for messages',
    { '/msg': NOT_A_MEMBER, '/participants': memberList(SELF) },
    IN_MEETING,
    'self',
  ],
  ['inMeeting', 'there is no network', {}, IN_MEETING, 'self'],
  ['waitingRoom', 'the user is still waiting', { '/participants': USER_WAITS }, WAITING, 'self'],
  ['waitingRoom', 'the user was admitted', { ...OTHER_RESPONSES, ...USER_INSIDE }, IN_MEETING, 'self'],
] as const)('replaces a silent push socket (%s; %s)', async (name, _, responses, stage, memids) => {
  const replaceSocket = vi.spyOn(webSocketManager, 'replaceSocket').mockReturnValue();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  await joinUntil(name, { ...USER_INSIDE, ...(name === 'waitingRoom' && { '/participants': USER_WAITS }) });
  await time.advance(25_000);
  respond(responses);
  expect(replaceSocket).not.toHaveBeenCalled();
  await time.advance(10_000);
  expect(replaceSocket).toHaveBeenCalledTimes(1);
  expect(currentRoom().stage.value).toEqual(stage);
  expect(
    currentRoom()
      .members.memberList.value.map(({ memid }) => memid)
      .join(''),
  ).toBe(memids);
});

test('fetches missed push messages while others arrive', async () => {
  const replaceSocket = vi.spyOn(webSocketManager, 'replaceSocket');
  await joinUntil('inMeeting', { ...USER_INSIDE, '/msg': missed });
  for (let times = 0; times < 5; times++) {
    webSocketManager.events.emit('messages', []);
    await time.advance(9000);
  }
  expect(currentRoom().members.getMemberModel('B')).toBeDefined();
  expect(replaceSocket).not.toHaveBeenCalled();
});

test('fetches the first push message of a meeting if it was lost', async () => {
  await joinUntil('inMeeting');
  const payload = { settings: { is_lock: 1 } };
  respond({ '/msg': success({ content: { event: 'conf.setting_changed', uuid: 'U', seq: 1, payload } }) });
  await time.advance(60_000);
  expect(currentRoom().settings.value).toEqual(payload.settings);
});

test('asks about a new recording that began while the service rejected the request for messages', async () => {
  const recorded = (conf_seq: number) => success({ ...MEETING, conf_seq, cloud_recording_status: 1 });
  await joinUntil('inMeeting', { ...USER_INSIDE, '/U': recorded(1) });
  currentRoom().recording.closeNotice();
  const responses = { ...OTHER_RESPONSES, ...USER_INSIDE, '/U': recorded(3) };
  respond({ ...responses, '/msg': NOT_A_MEMBER });
  await reconnectPush();
  const messages = ['stoped', 'started'].map((what, index) => ({
    content: { event: `conf.cloud_recording_${what}`, uuid: 'U', seq: 2 + index },
  }));
  respond({ ...responses, '/msg': success(...messages) });
  await reconnectPush();
  expect(currentRoom().recording.isNoticeOpen.value).toBe(true);
});

test('shows that the user was removed during the rejoin of the media room', async () => {
  await joinUntil('inMeeting');
  currentRoom().roomClient.engine.hasLeftToRejoin = true;
  respond({
    ...OTHER_RESPONSES,
    '/participants': NOT_A_MEMBER,
    '/U': NOT_A_MEMBER,
    '/conferences/join': REMOVED,
  });
  await reconnectPush(10_000);
  expect(currentRoom().stage.value).toMatchObject(overStage('主持人将您移出会议'));
});

/** The SFU has closed the media room or lost the member, and the engine asks for its URL again. */
function findMediaRoom(isClosed: boolean) {
  const found = { url: '' };
  void media.joins
    .at(-1)!
    .findRoom(isClosed)
    .then((url = '') => Object.assign(found, { url }));
  return found;
}

test('finds the media room again each time the SFU has lost the member', async () => {
  await joinUntil('inMeeting');
  for (const responses of [OTHER_RESPONSES, { '/join-conference': BUSY }, OTHER_RESPONSES]) {
    respond({ ...USER_INSIDE, ...responses });
    const found = findMediaRoom(false);
    await time.advance(5000);
    respond({ ...USER_INSIDE, ...OTHER_RESPONSES });
    await time.advance(3000);
    expect(found.url).toMatch(/^W\/\?roomId=U&peerId=self&request_type=join/);
  }
  respond({ ...OTHER_RESPONSES, '/participants': USER_MISSING });
  findMediaRoom(false);
  await time.advance(6000);
  expect(currentRoom().stage.value).toMatchObject(overStage('网络原因，已断开会议'));
});

test('waits 3 s for a push message that tells why the media room was closed', async () => {
  await joinUntil('inMeeting');
  const found = findMediaRoom(true);
  await time.advance(2900);
  currentRoom().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  await time.advance(5000);
  expect([found.url, currentRoom().stage.value]).toMatchObject(['', { why: 'ended', message: '会议已结束' }]);
});

test.each<[string, number, object, object]>([
  ['if the last rejoin was 15 s ago', 15_100, memberList(SELF), IN_MEETING],
  [
    'but not after less than 15 s, because the user has joined elsewhere',
    14_900,
    memberList(SELF),
    overStage('您已在别处入会或被移出会议'),
  ],
  [
    'unless the service no longer lists the user',
    15_100,
    USER_MISSING,
    overStage('您已在别处入会或被移出会议'),
  ],
])('rejoins a closed media room, %s', async (_, ms, list, stage) => {
  await joinUntil('inMeeting');
  const first = findMediaRoom(true);
  await time.advance(ms);
  expect(first.url).not.toBe('');
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': list });
  findMediaRoom(true);
  await time.advance(9000);
  expect(currentRoom().stage.value).toMatchObject(stage);
});

test('rejoins a closed media room again, also after the clock was set back', async () => {
  await joinUntil('inMeeting');
  findMediaRoom(true);
  await time.advance(10_000);
  const { now } = time;
  time.now = () => now() - 3_600_000;
  findMediaRoom(true);
  await time.advance(9000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
});

test("joins again with the same devices on if the media room can't be reached", async () => {
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
  join({ join_param: UNMUTED });
  await time.advance(1000);
  const { own, connectionState } = currentRoom().roomClient.engine;
  const isMuted = own.isMyAudioMuted as Signal<boolean>;
  isMuted.value = false;
  batch(() => {
    (connectionState as Signal<string>).value = 'disconnected';
    isMuted.value = true;
  });
  await time.advance(1000);
  expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
  expect(media.joins).toMatchObject([{}, { microphoneOn: true, cameraOn: false }]);
});

test('after an outage, replaces the push socket, shows lost devices and recovers missing media', async () => {
  const speaker = { memid: 'B', mem_type: 1, mem_device_type: DeviceType.application };
  const list = memberList(SELF, { ...speaker, audio_status: DeviceStatus.on });
  await joinUntil('inMeeting', { ...USER_INSIDE, '/participants': list });
  const { engine } = currentRoom().roomClient;
  currentRoom().roomClient.getMember('B').joinCount.value = 1;
  const replaceSocket = vi.spyOn(webSocketManager, 'replaceSocket').mockReturnValue();
  const rejoin = vi.spyOn(engine, 'rejoin').mockResolvedValue();
  const notices: string[] = [];
  currentRoom().events.on('notice', ({ text }) => notices.push(text));
  engine.own.events.emit('lost', '摄像头已关闭，请重新打开');
  engine.events.emit('reconnected', { hasRejoined: false });
  await time.advance(100);
  expect([replaceSocket.mock.calls.length, notices]).toEqual([1, ['摄像头已关闭，请重新打开']]);
  await time.advance(20_000);
  expect(rejoin).toHaveBeenCalledTimes(1);
});

test('mutes a former host who missed "mute all" during an outage', async () => {
  const numbered = (mem_seq: number, role: number) => success({ mem_seq, memlist: [{ ...SELF, role }] });
  const details = { ...MEETING, conf_seq: 1, settings: { is_mute_all: 0 } };
  await joinUntil('inMeeting', { '/participants': numbered(1, 1), '/U': success(details) });
  const mute = vi.spyOn(currentRoom().roomClient.engine.own, 'muteMyAudio');
  const roleChanged = {
    event: 'user.role_changed',
    mem_seq: 2,
    payload: { memlist: [{ ...SELF, role: 3 }] },
  };
  const allMuted = { event: 'conf.setting_changed', seq: 2, payload: { settings: { is_mute_all: 1 } } };
  respond({
    ...USER_INSIDE,
    '/msg': ({ sort }: Input) =>
      success({ content: { ...(sort === 'content.seq' ? allMuted : roleChanged), uuid: 'U' } }),
    '/participants': numbered(2, 3),
    '/U': success({ ...details, conf_seq: 2, settings: { is_mute_all: 1 } }),
  });
  await reconnectPush();
  expect(mute).toHaveBeenCalledTimes(1);
});

test('adds a phone member whom the SFU announces, and their name later', async () => {
  await joinUntil('inMeeting');
  const joined: string[] = [];
  currentRoom().events.on('memberJoined', ({ username }) => joined.push(username));
  const { events } = currentRoom().roomClient.engine.signalClient;
  const name = () => currentRoom().members.getMemberModel('P')?.username;
  events.emit('newPhone', { memid: 'P' });
  expect([name(), joined]).toEqual(['P', []]);
  const memlist = [{ memid: 'P', mem_type: 1, mem_device_type: 2, username: '王五' }];
  for (const mem_seq of [2, 3])
    currentRoom().inbox.receive([{ event: 'user.joined', uuid: 'U', mem_seq, payload: { memlist } }]);
  expect(joined).toEqual(['王五']);
  events.emit('newPhone', { memid: 'P' });
  const names = [1, 2].map((status) => {
    events.emit('phoneStatus', { memid: 'P', status });
    return name();
  });
  expect(names).toEqual(['王五', undefined]);
});

test('removes a phone member who left before the SFU announced them', async () => {
  await joinUntil('inMeeting');
  currentRoom().roomClient.engine.signalClient.events.emit('newPhone', { memid: 'P' });
  await time.advance(6000);
  expect(currentRoom().members.getMemberModel('P')).toBeUndefined();
});

test('applies unnumbered push messages while a member list is loading', async () => {
  await joinUntil('inMeeting');
  respond({});
  await reconnectPush(1000);
  currentRoom().inbox.receive([
    { event: 'user.left', uuid: 'U', mem_seq: 2, payload: { memlist: [SELF] } },
    { event: 'conf.chat_msg', uuid: 'U', payload: { chat_msgs: [{ msg_to_type: 1 }] } },
  ]);
  expect(currentRoom().chat.meetingChatList.value).toHaveLength(1);
  expect(currentRoom().members.memberList.value).toHaveLength(1);
  currentRoom().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
  expect(currentRoom().stage.value).toMatchObject({ why: 'ended' });
});

test('updates the groups from the main meeting while the user is in one', async () => {
  await joinUntilInGroup({});
  for (const state of [GroupState.running, GroupState.ended]) {
    const group = { state, group_list_info: [{ uuid: 'G', name: '一组' }] };
    respond({ ...USER_INSIDE, '/G': success(GROUP_RECORD), '/U': success({ ...MEETING, group }) });
    void reload(currentRoom(), 'seq');
    await time.advance(0);
    expect(currentRoom().groups.isGroupOver.value).toBe(state === GroupState.ended);
  }
  expect(currentRoom().groups.getGroupInfo('G')?.name).toBe('一组');
});

test('sends one request at a time for a list without a response', async () => {
  await joinUntil('inMeeting');
  let requestCount = 0;
  const count = () => void requestCount++;
  respond({ '/participants': count, '/U': count });
  for (let times = 0; times < 5; times++) await reconnectPush();
  requestCount = 0;
  await time.advance(30_000);
  expect(requestCount).toBeLessThan(30);
});

test('skips an invalid member record and keeps the others', async () => {
  await joinUntil('inMeeting');
  respond({
    '/participants': memberList(SELF, { memid: 'A', username: 5 as never }, { memid: 'B', mem_type: 1 }),
  });
  void reload(currentRoom(), 'mem_seq');
  await time.advance(0);
  expect(currentRoom().members.memberList.value.map(({ memid }) => memid)).toEqual(['self', 'B']);
});

test("subscribes to a phone's video that was turned on during an outage", async () => {
  await joinUntil('inMeeting');
  const setPaused = vi.spyOn(currentRoom().roomClient.cameraViews, 'setPaused');
  for (const video_status of [2, 1]) {
    respond({
      '/participants': memberList(SELF, { memid: 'A', mem_type: 1, mem_device_type: 3, video_status }),
    });
    void reload(currentRoom(), 'mem_seq');
    await time.advance(0);
  }
  expect(setPaused.mock.calls).toEqual([
    ['A', true],
    ['A', false],
  ]);
});

test("ends the user's share if another member has started a later one that is still running", async () => {
  await joinUntil('inMeeting');
  const { members, share, inbox } = currentRoom();
  members.add([{ memid: 'A' }]);
  currentRoom().changeSettings({ share_priviledge_type: 3 });
  const stop = vi.spyOn(share, 'endByOthers');
  const message = (mem_seq: number, event: string, share_status: number, memid = 'A') => ({
    event,
    mem_seq,
    uuid: 'U',
    payload: { memlist: [{ memid, share_status, share_type: 2 }] },
  });
  const started = message(2, 'user.share_started', 1);
  const stopped = message(3, 'user.share_stoped', 0);
  respond({ '/msg': success(...[started, stopped].map((content) => ({ content }))) });
  inbox.receive([stopped]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  // if two members start at the same time, the later one goes on
  const own = message(5, 'user.share_started', 1, 'self');
  inbox.receive([message(4, 'user.share_started', 1), own]);
  await time.advance(0);
  expect(stop).not.toHaveBeenCalled();
  inbox.receive([message(6, 'user.share_stoped', 0), message(7, 'user.share_started', 1)]);
  await time.advance(0);
  expect(stop).toHaveBeenCalledTimes(1);
});

test("ends the user's share if another member took over and has stopped since", async () => {
  await joinUntil('inMeeting');
  const { members, share, inbox, roomClient } = currentRoom();
  members.add([{ memid: 'A' }]);
  members.update([{ ...SELF, share_status: 1 }]);
  currentRoom().changeSettings({ share_priviledge_type: 3 });
  const own = { appData: { mediaStatus: { share_type: 1 } } };
  (roomClient.engine.own.cscreen as Signal<unknown>).value = own;
  const stop = vi.spyOn(share, 'endByOthers');
  const events = [
    ['user.share_started', 'A', 1],
    ['user.share_stoped', 'self', 0],
    ['user.share_stoped', 'A', 0],
  ] as const;
  const messages = events.map(([event, memid, share_status], index) => ({
    event,
    mem_seq: index + 2,
    uuid: 'U',
    payload: { memlist: [{ memid, share_status }] },
  }));
  respond({ '/msg': success(...messages.map((content) => ({ content }))) });
  inbox.receive(messages.slice(-1));
  await time.advance(0);
  expect(stop).toHaveBeenCalledTimes(1);
});

test.each([
  ['A', 3, true],
  ['self', 3, false],
  ['A', 0, false],
])(
  'after an outage, the later of two shares goes on (%s; share_priviledge_type %i)',
  async (later, share_priviledge_type, isEnded) => {
    await joinUntil('inMeeting');
    const { members, share } = currentRoom();
    members.add([{ memid: 'A' }]);
    const stop = vi.spyOn(share, 'endByOthers').mockImplementation(() => {});
    const meeting = success({ ...MEETING, settings: { share_priviledge_type } });
    const both = [SELF, { memid: 'A', mem_type: 1 }].map((one) => ({ ...one, share_status: 1 }));
    const list = success({ mem_seq: 3, memlist: both });
    const started = [later === 'A' ? 'self' : 'A', later].map((memid, index) => {
      const payload = { memlist: [{ memid, share_status: 1 }] };
      return { content: { event: 'user.share_started', mem_seq: index + 2, uuid: 'U', payload } };
    });
    currentRoom().changeSettings({ share_priviledge_type });
    respond({ '/U': meeting, '/participants': list, '/msg': success(...started) });
    await reconnectPush();
    expect(stop.mock.calls.length > 0).toBe(isEnded);
  },
);

test('loads the members again if groups were created during a reload', async () => {
  await joinUntil('inMeeting');
  respond({ ...USER_INSIDE, '/U': BUSY });
  await reconnectPush(0);
  const grouped = memberList({ ...SELF, group_uuid: 'G' });
  respond({ '/participants': grouped, '/U': success({ ...MEETING, conf_seq: 1 }) });
  currentRoom().inbox.receive([{ event: 'conf.group_open', uuid: 'U', seq: 1 }]);
  await time.advance(3000);
  expect(currentRoom().selfMember.group_uuid).toBe('G');
});

test('shows the groups as ended if they ended while they were loading', async () => {
  await joinUntil('inMeeting');
  respond({ ...USER_INSIDE, '/U': success({ uuid: 'U', conf_seq: 2, group: { state: GroupState.ended } }) });
  currentRoom().inbox.receive([
    { event: 'conf.group_open_start', uuid: 'U', seq: 1, payload: { start_time: 1 } },
    { event: 'conf.group_close', uuid: 'U', seq: 2 },
  ]);
  await time.advance(0);
  expect(currentRoom().groups.group.value?.state).toBe(GroupState.ended);
});

test('shows the recording notice once for each recording', async () => {
  await joinUntil('inMeeting');
  const { recording } = currentRoom();
  const shown: boolean[] = [];
  for (const cloud_recording_status of [0, 1, 1, 0, 1, 0, 1]) {
    respond({ ...USER_INSIDE, '/U': success({ uuid: 'U', cloud_recording_status }) });
    void reload(currentRoom(), 'seq');
    await time.advance(0);
    shown.push(recording.isNoticeOpen.value);
    // the user accepts two of the recordings
    if (shown.length === 2 || shown.length === 6) recording.closeNotice();
  }
  expect(shown).toEqual([false, true, false, false, true, false, true]);
});

test("shows whether the user's camera is on without waiting for a push message", async () => {
  await joinUntil('inMeeting');
  const camera = currentRoom().roomClient.engine.own.cwebcam as Signal<unknown>;
  const isOpen = [{}, undefined].map((value) => {
    camera.value = value;
    return currentRoom().selfMember.isCameraOpen;
  });
  expect(isOpen).toEqual([true, false]);
});
