import type { Signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { type CreateMeetModel, GroupState, JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { session } from '../core/session';
import {
  admitToAnyRoom,
  BUSY,
  currentRoom,
  GROUP,
  GROUP_RECORD,
  IN_MEETING,
  type JoinResponse,
  joinResponse,
  joinUntil,
  joinUntilInGroup,
  MEETING,
  MEETING_OVER,
  MOVING_TO_GROUP,
  media,
  moveToGroup,
  NOT_A_MEMBER,
  OTHER_GROUP,
  OTHER_RESPONSES,
  overStage,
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
import { Member } from './Member';
import { webSocketManager } from './push/WebSocketManager';
import { reload } from './reload';
import { type Input, memberList, respond, SELF, success } from './service.testing';

setUpMeetings();

test.each<[string, JoinResponse, object]>([
  [
    'that still has the member',
    ({ uuid, memid }) => (uuid === 'U' && memid === 'self' ? joinResponse('U') : OTHER_GROUP),
    USER_MISSING,
  ],
  ['that rejects the join, but still lists the user', () => OTHER_GROUP, memberList(SELF)],
  [
    'that has forgotten the member',
    ({ uuid, password }) => (uuid === 'U' && password === '123' ? joinResponse('U') : OTHER_GROUP),
    USER_MISSING,
  ],
])('returns from a rejected move to a main meeting %s, and shows the reason', async (_, admit, list) => {
  const notices = await moveToGroup(admit, { '/participants': list });
  expect([uuidAndStage(), notices]).toEqual([['U', IN_MEETING], ['您不能加入该讨论组']]);
  expect(media.joins).toMatchObject([{ microphoneOn: true, cameraOn: false }]);
});

test('returns with the same devices on if the zone server rejects the group', async () => {
  const zone = ({ uuid }: Input) => (uuid === 'G' ? BUSY : success({ wss_url: 'W' }));
  expect(await moveToGroup(admitToAnyRoom, { '/join-conference': zone })).toEqual(['系统繁忙']);
  expect([uuidAndStage(), media.joins]).toMatchObject([['U', IN_MEETING], [{ microphoneOn: true }]]);
});

test.each([
  [true, '操作失败'],
  [false, '网络请求出错，请稍后重试'],
])(
  'returns if the SFU lets nobody join the group (rejected: %s), and shows the reason',
  async (isRefused, why) => {
    media.connect = () => (currentRoom().uuid === 'G' ? 'disconnected' : 'connected');
    media.isRejected = isRefused;
    expect(await moveToGroup(admitToAnyRoom, {}, 40_000)).toEqual([why]);
    expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
  },
);

test.each<[string, object, JoinResponse]>([
  ['zone server', { '/join-conference': BUSY }, admitToAnyRoom],
  ['service', { '/participants': BUSY }, () => BUSY],
])('retries while the %s is busy', async (_, responses, admit) => {
  await moveToGroup(admit, responses, 10_000);
  expect(currentRoom().stage.value).toMatchObject({ goal: { to: 'mainMeeting' } });
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': admitToAnyRoom });
  await time.advance(10_000);
  expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
});

test.each<[string, JoinResponse]>([
  ['room', ({ uuid }) => (uuid === 'U' ? joinResponse('U') : undefined)],
  ['SFU', admitToAnyRoom],
])("cancelling the move returns to the previous room if the %s doesn't respond", async (_, admit) => {
  media.connect = () => (currentRoom().uuid === 'G' ? new Promise(() => {}) : 'connected');
  await moveToGroup(admit);
  currentRoom().cancelConnecting();
  expect(currentRoom().stage.value).toMatchObject(MOVING_TO_GROUP);
  await time.advance(2000);
  currentRoom().cancelConnecting();
  await time.advance(1000);
  expect([uuidAndStage(), media.joins.at(-1)]).toMatchObject([['U', IN_MEETING], { microphoneOn: true }]);
});

test('repeats a join request without a response after 10 s', async () => {
  const responses = [new Promise(() => {})];
  await moveToGroup(() => responses.pop() ?? joinResponse('G'), {}, 15_000);
  expect(uuidAndStage()).toEqual(['G', IN_MEETING]);
});

test('returns to the main meeting as the same member after a long outage', async () => {
  await moveToGroup(() => undefined, {}, 75_000);
  expect(currentRoom().stage.value).toMatchObject({ goal: { to: 'mainMeeting' } });
  const admit: JoinResponse = ({ memid = 'new' }) =>
    success({ conf: MEETING, mem: { ...SELF, memid }, join_param: UNMUTED });
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': admit });
  await time.advance(15_000);
  expect([uuidAndStage(), currentRoom().selfMember.memid]).toEqual([['U', IN_MEETING], 'self']);
});

test('gives up after 30 s if the service rejects a member whom it lists', async () => {
  await joinUntilInGroup({});
  let requestCount = 0;
  const reject = () => {
    requestCount++;
    return { result: 303011, msg: '会议已锁定' };
  };
  respond({
    '/G/participants': MEETING_OVER,
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/conferences/join': reject,
  });
  void currentRoom().backMainMeeting();
  await time.advance(45_000);
  expect(currentRoom().stage.value).toMatchObject(overStage('连接会议失败,303011,会议已锁定'));
  expect(requestCount).toBeLessThan(50);
});

test('the user can leave while the service is asked where they are', async () => {
  await moveToGroup(() => OTHER_GROUP, { '/participants': () => undefined }, 5000);
  currentRoom().cancelConnecting();
  expect(currentRoom().stage.value).toMatchObject(overStage('离开会议'));
});

test('joins again if the service ends the membership after a late leave', async () => {
  let joinCount = 0;
  const admit: JoinResponse = ({ uuid }) => {
    if (uuid !== 'U') return OTHER_GROUP;
    joinCount++;
    return joinResponse('U');
  };
  await moveToGroup(
    admit,
    { '/participants': () => (joinCount > 1 ? memberList(SELF) : NOT_A_MEMBER) },
    5000,
  );
  expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
});

test('if the host mutes the user during a move and the user cancels it, they return muted', async () => {
  await moveToGroup(({ uuid }) => (uuid === 'U' ? joinResponse('U') : undefined), {}, 3000);
  currentRoom().own.onHostRequireMute();
  currentRoom().cancelConnecting();
  await time.advance(1000);
  expect([uuidAndStage(), media.joins]).toMatchObject([['U', IN_MEETING], [{ microphoneOn: false }]]);
});

test('ends the meeting for a user who is moving between rooms', async () => {
  await moveToGroup(() => MEETING_OVER, { '/participants': MEETING_OVER });
  expect(currentRoom().stage.value).toMatchObject({ why: 'ended', message: '会议已结束' });
});

test('reports a leave if the user has left before the join response arrives', async () => {
  const sendJoinMessage = vi.spyOn(webSocketManager, 'sendJoinMessage');
  await moveToGroup(() => {
    currentRoom().leaveMeeting();
    return joinResponse('G');
  });
  expect(sendJoinMessage).toHaveBeenLastCalledWith(expect.objectContaining({ touuid: 'G', minfo: 'leave' }));
});

test('joins the main meeting with its password if the service has forgotten the member', async () => {
  await joinUntilInGroup({});
  currentRoom().meetingSession.roomState('U').details.value = { ...MEETING, password: '123' };
  const admit: JoinResponse = ({ password }) =>
    password === '123' && !session.meetingToken ? joinResponse('U') : OTHER_GROUP;
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': admit, '/participants': USER_MISSING });
  void currentRoom().backMainMeeting();
  await time.advance(1000);
  expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
});

test("ends the user's share before a move, because the next room has other members", async () => {
  await joinUntil('inMeeting');
  const stopShare = vi.spyOn(currentRoom().roomClient.engine.own, 'stopShare');
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  expect(stopShare).toHaveBeenCalled();
});

test('ignores the member list of the previous room during a move', async () => {
  await moveToGroup(() => undefined, { '/participants': NOT_A_MEMBER });
  await reconnectPush();
  expect(currentRoom().stage.value).toMatchObject(MOVING_TO_GROUP);
});

test('retries the join after admission, and returns to the waiting room if the service lists the user there', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_WAITS });
  const admit = (responses: object) => {
    respond({ ...USER_INSIDE, ...responses });
    const payload = { conf: MEETING, mem: SELF, join_param: { join_type: JoinType.join } };
    currentRoom().inbox.receive([{ event: 'require.join_meeting', payload }]);
  };
  const busy = { ...OTHER_RESPONSES, '/join-conference': BUSY };
  admit(busy);
  await time.advance(20_000);
  expect(currentRoom().stage.value).toMatchObject({ name: 'connecting' });
  respond({ ...busy, '/U': success(MEETING), '/participants': USER_WAITS });
  await time.advance(10_000);
  expect(currentRoom().stage.value).toEqual(WAITING);
  admit({ ...OTHER_RESPONSES });
  let rejections = 2;
  media.connect = () => (rejections-- > 0 ? 'disconnected' : 'connected');
  await time.advance(10_000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
});

test.each([
  ['the devices that were on before', [], true],
  ['the microphone on if the host has ended "mute all"', [1, 0], true],
  ['the microphone off if the host has muted everyone', [1], false],
])('returns from the waiting room with %s', async (_, muteAllValues, microphoneOn) => {
  await joinUntil('inMeeting');
  const payload = { conf: MEETING, mem: SELF, join_param: UNMUTED };
  currentRoom().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  await time.advance(0);
  expect(currentRoom().stage.value).toEqual(WAITING);
  for (const is_mute_all of muteAllValues) currentRoom().changeSettings({ is_mute_all });
  currentRoom().inbox.receive([{ event: 'require.join_meeting', payload }]);
  await time.advance(1000);
  expect([uuidAndStage(), media.joins.at(-1)]).toMatchObject([
    ['U', IN_MEETING],
    { microphoneOn, cameraOn: false },
  ]);
});

test.each<['inMeeting' | 'waitingRoom', string, object, object]>([
  ['waitingRoom', 'require.join_meeting', memberList(SELF), IN_MEETING],
  ['inMeeting', 'require.join_waiting_room', USER_WAITS, WAITING],
])(
  'asks the service where the user is if a push message moves them (%s), but names no room',
  async (name, event, list, stage) => {
    await joinUntil(name, {
      ...USER_INSIDE,
      '/participants': name === 'inMeeting' ? memberList(SELF) : USER_WAITS,
    });
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': list });
    currentRoom().inbox.receive([{ event }]);
    await time.advance(1000);
    expect(currentRoom().stage.value).toEqual(stage);
  },
);

test.each([
  ['inMeeting', 'ignores it if it names an earlier member id', 'former', USER_MISSING, IN_MEETING, 'self'],
  ['inMeeting', 'follows it if it names a new member id', 'new', USER_MISSING, WAITING, 'new'],
  [
    'inMeeting',
    'ignores it if it names another member id, but the service still lists the current one',
    'old',
    memberList(SELF),
    IN_MEETING,
    'self',
  ],
  ['waitingRoom', 'ignores it if it names an earlier member id', 'former', NOT_A_MEMBER, WAITING, 'self'],
  ['waitingRoom', 'follows it if it names a new member id', 'new', NOT_A_MEMBER, WAITING, 'new'],
] as const)(
  'on a push message that moves the user to the waiting room (stage %s): %s',
  async (name, _, memid, list, stage, expected) => {
    await joinUntil(name, {
      ...USER_INSIDE,
      ...(name === 'waitingRoom' && { '/participants': NOT_A_MEMBER }),
    });
    currentRoom().meetingSession.ownMemids.add('former');
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': list });
    const payload = { conf: MEETING, mem: { ...SELF, memid }, join_param: { join_type: JoinType.join } };
    currentRoom().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
    await time.advance(1000);
    expect([currentRoom().stage.value, currentRoom().selfMember.memid]).toEqual([stage, expected]);
  },
);

test('returns without reporting a leave if the push message about the waiting room was out of date', async () => {
  await joinUntil('inMeeting');
  const send = vi.spyOn(webSocketManager, 'sendJoinMessage');
  const payload = { conf: MEETING, mem: SELF, join_param: { join_type: JoinType.join } };
  currentRoom().inbox.receive([{ event: 'require.join_waiting_room', payload }]);
  await time.advance(0);
  expect(currentRoom().stage.value).toEqual(WAITING);
  await time.advance(4000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
  expect(send.mock.calls.map(([{ tomemtype }]) => tomemtype)).toEqual([MemType.meeting]);
});

test("joins the meeting under a new member id, also if the service doesn't list waiting members", async () => {
  await joinUntil('waitingRoom', { '/participants': NOT_A_MEMBER });
  const mem = { ...SELF, memid: 'new' };
  const replies = [NOT_A_MEMBER];
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': () => replies.pop() ?? memberList(mem) });
  currentRoom().inbox.receive([
    { event: 'require.join_meeting', payload: { conf: MEETING, mem, join_param: UNMUTED } },
  ]);
  await time.advance(1000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
});

test.each([
  [
    'the last of several moves',
    'C',
    [
      ['meeting', 'B'],
      ['waiting_room', 'B'],
      ['meeting', 'C'],
    ],
  ],
  [
    'a new member id, not a late move of the former one',
    'B',
    [
      ['meeting', 'B'],
      ['waiting_room', 'self'],
    ],
  ],
])('follows %s', async (_, expected, moves) => {
  await joinUntil('waitingRoom', { '/participants': NOT_A_MEMBER });
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': NOT_A_MEMBER });
  const messages = moves.map(([room, memid]) => ({
    event: `require.join_${room}`,
    payload: { conf: MEETING, mem: { ...SELF, memid }, join_param: UNMUTED },
  }));
  currentRoom().meetingSession.receive(messages);
  await time.advance(1000);
  expect([currentRoom().isInWaitingRoom, currentRoom().selfMember.memid]).toEqual([false, expected]);
});

test('leaves the media room before it requests the same room again', async () => {
  const order: string[] = [];
  let connectCount = 0;
  media.connect = () => {
    const event = `leave ${++connectCount}`;
    vi.spyOn(currentRoom().roomClient.engine, 'leave').mockImplementation(() => void order.push(event));
    return 'connected';
  };
  const admit: JoinResponse = ({ uuid }) => {
    if (uuid !== 'U') return OTHER_GROUP;
    order.push('request');
    return joinResponse('U');
  };
  await moveToGroup(admit, { '/participants': BUSY }, 45_000);
  expect(order.slice(0, order.lastIndexOf('request'))).toContain('leave 2');
});

test('joins the media room again if the host admits a user who is reconnecting', async () => {
  await joinUntil('inMeeting');
  const admit = async () => {
    const payload = { conf: MEETING, mem: SELF, join_param: UNMUTED };
    currentRoom().inbox.receive([{ event: 'require.join_meeting', payload }]);
    await time.advance(1000);
  };
  await admit();
  expect(media.joins).toHaveLength(1);
  (currentRoom().roomClient.engine.connectionState as Signal<string>).value = 'reconnecting';
  await admit();
  expect([media.joins.length, currentRoom().stage.value]).toEqual([2, IN_MEETING]);
});

test.each<[string, object, unknown[]]>([
  ['the main meeting if that goes on', USER_MISSING, ['U', IN_MEETING]],
  ['that the meeting is over', MEETING_OVER, ['G', overStage('会议已结束')]],
])('after the end of a group, its members see %s', async (_, list, expected) => {
  await joinUntilInGroup({ '/U/participants': list });
  currentRoom().inbox.receive([{ event: 'conf.ended', uuid: 'G' }]);
  await time.advance(1000);
  expect(uuidAndStage()).toMatchObject(expected);
});

test('moves a user from a replaced group to their new one', async () => {
  await joinUntilInGroup({});
  const group = { state: GroupState.running, group_list_info: [{ uuid: 'H' }] };
  const main = { '/U': success({ ...MEETING, group }), '/U/participants': USER_MISSING };
  const next = { '/H': success({ ...GROUP_RECORD, uuid: 'H' }), '/conferences/join': admitToAnyRoom };
  respond({
    ...main,
    ...OTHER_RESPONSES,
    '/U/get': success({ ...SELF, group_uuid: 'H' }),
    '/participants': memberList(SELF),
    ...next,
  });
  await time.advance(50_000);
  expect(uuidAndStage()).toEqual(['H', IN_MEETING]);
});

test('keeps the user in their group if the main meeting names no groups', async () => {
  await joinUntilInGroup({});
  const group = { state: GroupState.running };
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/G': success(GROUP_RECORD),
    '/U': success({ ...MEETING, group }),
    '/U/participants': USER_MISSING,
  });
  await reconnectPush();
  expect(uuidAndStage()).toEqual(['G', IN_MEETING]);
});

test('shows the notice of a recording that began while the user was in a group', async () => {
  await joinUntilInGroup({});
  const recorded = { ...MEETING, cloud_recording_status: 1 };
  const roomState = currentRoom().meetingSession.roomState('U');
  roomState.details.value = recorded;
  Object.assign(roomState, { lastSeq: 1 }).acceptedCloudRecording.value = true;
  const started = { event: 'conf.cloud_recording_started', uuid: 'U', seq: 2, payload: { memid: 'B' } };
  const missed = { '/msg': success({ content: started }), '/U': success({ ...recorded, conf_seq: 2 }) };
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, ...missed, '/conferences/join': admitToAnyRoom });
  void currentRoom().backMainMeeting();
  await time.advance(1000);
  expect([uuidAndStage(), currentRoom().recording.isNoticeOpen.value]).toEqual([['U', IN_MEETING], true]);
});

test('shows the notice of a recording that began during a failed move', async () => {
  await joinUntil('inMeeting', { ...USER_INSIDE, '/U': success({ ...MEETING, conf_seq: 1 }) });
  currentRoom().recording.cloudStarted('B');
  currentRoom().recording.closeNotice();
  const events = ['conf.cloud_recording_stoped', 'conf.cloud_recording_started'];
  const missed = events.map((event, index) => ({
    content: { event, uuid: 'U', seq: index + 2, payload: {} },
  }));
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/msg': ({ sort }: Input) => success(...(sort === 'content.seq' ? missed : [])),
    '/U': success({ ...MEETING, cloud_recording_status: 1, conf_seq: 3 }),
    '/conferences/join': ({ uuid }: Input) => (uuid === 'U' ? joinResponse('U') : OTHER_GROUP),
  });
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  await time.advance(1000);
  expect([uuidAndStage(), currentRoom().recording.isNoticeOpen.value]).toEqual([['U', IN_MEETING], true]);
});

test('ends the whole meeting from inside a group, unless the service rejects that', async () => {
  await joinUntilInGroup({ '/G/dismiss': success() });
  const end = () => {
    void currentRoom().endMeeting();
    return time.advance(1000);
  };
  await end();
  expect(uuidAndStage()).toEqual(['G', IN_MEETING]);
  respond({ '/U/dismiss': success() });
  await end();
  expect(currentRoom().stage.value).toMatchObject({ why: 'ended' });
});

test('removes the invitation of a group once the host has joined it or the groups have ended', async () => {
  await joinUntil('inMeeting');
  currentRoom().meetingSession.hostInvitations.value = ['G', 'K'];
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/G': success(GROUP_RECORD),
    '/conferences/join': admitToAnyRoom,
  });
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  await time.advance(1000);
  expect(currentRoom().meetingSession.hostInvitations.value).toEqual(['K']);
  currentRoom().groups.markEnded();
  expect(currentRoom().meetingSession.hostInvitations.value).toEqual([]);
});

test('applies "mute all" once, so that members who may speak stay unmuted', async () => {
  const muted: CreateMeetModel = { ...MEETING, settings: { is_mute_all: 1 } };
  await joinUntil('inMeeting');
  const mute = vi.spyOn(currentRoom().roomClient.engine.own, 'muteMyAudio');
  const reloads = async (details: CreateMeetModel) => {
    respond({ ...USER_INSIDE, '/U': success(details) });
    void reload(currentRoom(), 'seq');
    await time.advance(0);
    return mute.mock.calls.length;
  };
  expect([await reloads(MEETING), await reloads(muted), await reloads(muted)]).toEqual([0, 1, 1]);
  // the user returns from a group that has rejected them
  const admit: JoinResponse = ({ uuid }) =>
    uuid === 'U'
      ? success({ conf: muted, mem: SELF, join_param: { join_type: JoinType.join } })
      : OTHER_GROUP;
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/U': success(muted), '/conferences/join': admit });
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  await time.advance(1000);
  expect([uuidAndStage(), media.joins.at(-1)]).toMatchObject([['U', IN_MEETING], { microphoneOn: true }]);
});

test('reports in the next room whether a chat message was sent', async () => {
  await joinUntil('inMeeting');
  const main = currentRoom();
  const sent = Promise.all(['一', '二'].map((text) => main.chat.sendChatMessage(text, MemType.meeting)));
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/G': success({ ...MEETING, uuid: 'G' }),
    '/conferences/join': admitToAnyRoom,
  });
  void main.joinMeetingGroupDiscussion(GROUP);
  await time.advance(1000);
  const group = currentRoom();
  const notices: string[] = [];
  group.events.on('notice', ({ text }) => notices.push(text));
  const chat_msgs = ['self', 'B'].map((sender) => ({ sender, msg_to_type: 1, content: { msg: '一' } }));
  group.inbox.receive([{ event: 'conf.chat_msg', uuid: 'U', payload: { chat_msgs } }]);
  await time.advance(3000);
  expect([await sent, notices]).toEqual([[true, false], ['网络请求出错，请稍后重试']]);
  expect([main, group].map(({ chat }) => chat.meetingChatList.value.length)).toEqual([1, 0]);
});

test.each([
  ['li', 'li'],
  [undefined, 'wang'],
])(
  'back in the main meeting, selects the chat receiver chosen there before (%s), or else the one of the group',
  async (inMain, expected) => {
    await joinUntilInGroup({});
    const { chat, meetingSession } = currentRoom();
    meetingSession.roomState('U').chatReceiver.value = inMain ? new Member({ memid: inMain }) : undefined;
    chat.selectReceiver(MemType.meeting, new Member({ memid: 'wang' }));
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': admitToAnyRoom });
    void currentRoom().backMainMeeting();
    await time.advance(1000);
    expect(uuidAndStage()).toEqual(['U', IN_MEETING]);
    expect(currentRoom().chat.selectedReceivers.value[MemType.meeting]?.memid).toBe(expected);
  },
);

test.each([true, false])(
  'tells a user who has not read the warning that the time was up, also in another room (%s)',
  async (timedOut) => {
    await joinUntil('inMeeting');
    currentRoom().inbox.receive([{ event: 'conf.soon_end', uuid: 'U', seq: 1 }]);
    if (!timedOut) currentRoom().confirmTimeoutWarning();
    currentRoom().inbox.receive([{ event: 'conf.soon_end', uuid: 'U', seq: 2 }]);
    respond({
      ...OTHER_RESPONSES,
      ...USER_INSIDE,
      '/G': success({ ...MEETING, uuid: 'G' }),
      '/conferences/join': admitToAnyRoom,
    });
    void currentRoom().joinMeetingGroupDiscussion(GROUP);
    await time.advance(1000);
    expect(uuidAndStage()).toEqual(['G', IN_MEETING]);
    currentRoom().ended();
    expect(currentRoom().stage.value).toMatchObject({ timedOut });
  },
);
