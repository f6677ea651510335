import { expect, test, vi } from 'vitest';
import { JoinType } from '../api/records/meeting';
import { clock } from '../core/clock';
import { currentNetType } from '../core/network';
import { sources } from '../media/sources';
import {
  BUSY,
  currentRoom,
  IN_MEETING,
  join,
  joinResponse,
  joinUntil,
  MEETING,
  MEETING_OVER,
  media,
  NOT_A_MEMBER,
  OTHER_RESPONSES,
  overStage,
  reconnectPush,
  setUpMeetings,
  time,
  UNMUTED,
  USER_INSIDE,
  USER_MISSING,
  USER_WAITS,
  WAITING,
} from './joinedMeeting.testing';
import { syncMembership } from './membership';
import { webSocketManager } from './push/WebSocketManager';
import { type Input, memberList, respond, SELF, success } from './service.testing';

setUpMeetings();

test.each<[string, object, object, object]>([
  [
    'the zone server rejects it',
    { '/join-conference': BUSY },
    memberList(SELF),
    overStage('连接会议失败,500,系统繁忙'),
  ],
  ['the SFU rejects it', {}, memberList(SELF), overStage('会议断开连接,000003')],
  ['the meeting has just ended', {}, MEETING_OVER, overStage('会议已结束')],
  [
    'the meeting has just ended, and the zone server rejects it',
    { '/join-conference': NOT_A_MEMBER },
    MEETING_OVER,
    overStage('会议已结束'),
  ],
])('shows at once why the first join failed: %s', async (_, responses, list, stage) => {
  media.connect = () => 'disconnected';
  respond({ ...OTHER_RESPONSES, '/participants': list, '/U': success(MEETING), ...responses });
  join();
  await time.advance(0);
  expect(currentRoom().stage.value).toMatchObject(stage);
});

test('retries the first join for 15 s without a response', async () => {
  const noZoneServer = { ...OTHER_RESPONSES, ...USER_INSIDE, '/join-conference': () => undefined };
  const joinFor = async (ms: number) => {
    join();
    await time.advance(ms);
  };
  for (const responses of [noZoneServer, {}]) {
    for (const outageMs of [4000, 10_000, 14_000]) {
      respond(responses);
      await joinFor(outageMs);
      respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
      await time.advance(6000);
      expect(currentRoom().stage.value).toEqual(IN_MEETING);
      currentRoom().leaveMeeting();
    }
  }
  respond(noZoneServer);
  await joinFor(9000);
  currentNetType.value = 'NONE';
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
  currentNetType.value = 'WIFI';
  await time.advance(0);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
  currentRoom().leaveMeeting();
  respond(noZoneServer);
  await joinFor(20_000);
  expect(currentRoom().stage.value).toMatchObject(overStage('连接会议失败,0000001,网络请求出错，请稍后重试'));
});

test('loads the role of the creator again once the media room is open', async () => {
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
  media.connect = () => {
    const host = memberList({ ...SELF, role: 1 });
    respond({
      ...OTHER_RESPONSES,
      '/participants': host,
      '/U': success({ ...MEETING, settings: { is_lock: 1 } }),
    });
    return 'connected';
  };
  join({ join_param: { join_type: JoinType.create } });
  await time.advance(1000);
  expect([currentRoom().selfMember.isHost, currentRoom().settings.value.is_lock]).toEqual([true, 1]);
});

test('joins with those devices off that the meeting or the host forbids', async () => {
  const muted = { microphoneOn: false, cameraOn: true };
  const cameraOff = { microphoneOn: true, cameraOn: false };
  for (const [joinParam, hostRequest, expected] of [
    [{ is_audio_off: 1 }, undefined, muted],
    [{ is_video_off: 1 }, undefined, cameraOff],
    [{}, 'onHostRequireMute', muted],
    [{}, 'onHostRequireOffVideo', cameraOff],
  ] as const) {
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
    const join_param = { ...UNMUTED, ...joinParam };
    join(
      { join_param },
      {
        muteOnJoin: false,
        videoOffOnJoin: false,
      },
    );
    if (hostRequest) currentRoom().own[hostRequest]();
    await time.advance(1000);
    expect(media.joins.at(-1)).toMatchObject(expected);
    currentRoom().leaveMeeting();
  }
});

test('ends the join if the meeting has ended, but not if it has started again', async () => {
  media.connect = () => new Promise(() => {});
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
  join();
  const receiveEnd = () => {
    currentRoom().inbox.receive([{ event: 'conf.ended', uuid: 'U' }]);
    return time.advance(1000);
  };
  await receiveEnd();
  expect(currentRoom().stage.value.name).toBe('connecting');
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': MEETING_OVER });
  await receiveEnd();
  expect(currentRoom().stage.value).toMatchObject({ why: 'ended', message: '会议已结束', timedOut: false });
});

test('shows the waiting room if the service lists the user there after their join', async () => {
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': USER_WAITS });
  join();
  await time.advance(4000);
  expect(currentRoom().stage.value).toEqual(WAITING);
});

test.each([USER_MISSING, NOT_A_MEMBER])(
  "goes on waiting if the service doesn't list waiting members",
  async (response) => {
    await joinUntil('waitingRoom', { '/participants': response });
    webSocketManager.socketStatus.value = 'connected';
    await time.advance(60_000);
    respond({ '/participants': response, '/U': NOT_A_MEMBER });
    await reconnectPush();
    expect(currentRoom().stage.value).toEqual(WAITING);
    respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
    await reconnectPush();
    expect(currentRoom().stage.value).toEqual(IN_MEETING);
  },
);

test("doesn't repeat why the user was moved to the waiting room when they join again", async () => {
  await joinUntil('waitingRoom', { '/participants': USER_MISSING });
  const notices: string[] = [];
  currentRoom().joinOptions.notice = '主持人将您移至等待室';
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': joinResponse('U') });
  const { switcher } = currentRoom().meetingSession;
  const stop = switcher.room.subscribe((room) => {
    room?.events.on('notice', ({ text }) => void notices.push(text));
  });
  void switcher.joinAgain(currentRoom());
  await time.advance(1000);
  stop();
  expect([currentRoom().stage.value, notices]).toEqual([IN_MEETING, []]);
});

test('joins again from the waiting room only once, even if several lists lack the user', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_MISSING });
  const joins: unknown[] = [];
  const admit = (input: Input) => {
    joins.push(input);
    return joinResponse('U', JoinType.waitingRoom);
  };
  respond({ ...OTHER_RESPONSES, '/participants': USER_MISSING, '/conferences/join': admit });
  const { switcher } = currentRoom().meetingSession;
  void switcher.joinAgain(currentRoom());
  void switcher.joinAgain(currentRoom());
  await time.advance(120_000);
  expect([joins.length, currentRoom().stage.value]).toEqual([1, WAITING]);
});

test('ignores the response to another join from the waiting room if the host has admitted the user', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_MISSING });
  const waiting = joinResponse('U', JoinType.waitingRoom);
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/conferences/join': waiting });
  void currentRoom().meetingSession.switcher.joinAgain(currentRoom());
  currentRoom().hostRequireJoinMeeting(currentRoom().joinReplyFor(JoinType.join));
  await time.advance(1000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
});

test('waits for the response to another join if that has replaced the admitted member', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_MISSING });
  const newMember = { ...SELF, memid: 'new' };
  let list = memberList(SELF);
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/participants': () => list,
    '/conferences/join': async () => {
      await clock.sleep(20_000);
      return success({ conf: MEETING, mem: newMember, join_param: UNMUTED });
    },
  });
  void currentRoom().meetingSession.switcher.joinAgain(currentRoom());
  currentRoom().hostRequireJoinMeeting(currentRoom().joinReplyFor(JoinType.join));
  await time.advance(1000);
  list = memberList(newMember);
  void syncMembership(currentRoom(), 'media room closed');
  await time.advance(20_000);
  expect([currentRoom().stage.value, currentRoom().selfMember.memid]).toEqual([IN_MEETING, 'new']);
});

test('joins the meeting from the waiting room also without a push channel', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_WAITS });
  webSocketManager.socketStatus.value = 'reconnecting';
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE });
  await time.advance(45_000);
  expect(currentRoom().stage.value).toEqual(IN_MEETING);
});

test('requests the member list once for a push message in the waiting room', async () => {
  await joinUntil('waitingRoom', { '/participants': USER_WAITS });
  const lists = [USER_WAITS, USER_WAITS, USER_WAITS];
  respond({ '/U': success(MEETING), '/participants': () => lists.pop() });
  currentRoom().inbox.receive([{ event: 'conf.group_open', uuid: 'U', seq: 1 }]);
  await time.advance(1000);
  expect(lists).toHaveLength(2);
});

test('reports the end of a share that the service still lists after a rejoin', async () => {
  respond({ ...OTHER_RESPONSES, ...USER_INSIDE, '/participants': memberList({ ...SELF, share_status: 1 }) });
  join();
  const retract = vi.spyOn(currentRoom().roomClient.engine.own, 'retractAnnouncement');
  await time.advance(1000);
  expect(retract).toHaveBeenCalledWith(sources.screen);
});
