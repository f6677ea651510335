import type { Signal } from '@preact/signals';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { type CreateMeetSucModel, GroupState, JoinType } from '../api/records/meeting';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { session } from '../core/session';
import { TestTime } from '../core/TestTime';
import type { ConnectionState, JoinMeetingOptions } from '../media/Engine';
import type { RoomClientRepository } from '../media/RoomClientRepository';
import type { JoinOptions } from './Meeting';
import type { MeetingSession } from './MeetingSession';
import { webSocketManager } from './push/WebSocketManager';
import { type Input, memberList, respond, SELF, success } from './service.testing';
import { fakeRoomClient, joinWith } from './testing';

/*
 * A user in a meeting, whose service and SFU respond as a test says.
 */

export let time: TestTime;
let meetingSession: MeetingSession;

export const media = {
  /** The options of each join of a media room. */
  joins: [] as JoinMeetingOptions[],
  /** The connection state after the next join. */
  connect: (): ConnectionState | Promise<ConnectionState> => 'connected',
  /** If the join fails, whether the SFU has rejected it. Otherwise it didn't respond. */
  isRejected: true,
};

/** Registers the hooks of a test file. After each test, no timer may be left. */
export function setUpMeetings() {
  beforeEach(() => {
    AppConfig.api = 'http://localhost';
    time = new TestTime();
    Object.assign(media, { joins: [], connect: () => 'connected', isRejected: true });
    vi.spyOn(webSocketManager, 'replaceSocket').mockReturnValue();
  });
  afterEach(() => {
    currentRoom().leaveMeeting();
    webSocketManager.closeSocket();
    expect([time.waiting, session.meetingToken]).toEqual([0, '']);
    clock.use();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
}

export const currentRoom = () => meetingSession.switcher.room.value!;
export const uuidAndStage = () => [currentRoom().uuid, currentRoom().stage.value];

function createRoomClient(): RoomClientRepository {
  const client = fakeRoomClient();
  const joinMeetingWithParams = async (options: JoinMeetingOptions) => {
    media.joins.push({ ...options });
    const state = await media.connect();
    Object.assign(client.engine.signalClient, { isRejected: media.isRejected && state === 'disconnected' });
    (client.engine.connectionState as Signal<string>).value = state;
  };
  return Object.assign(client, { joinMeetingWithParams });
}

export const MEETING_OVER = { result: 303001, msg: '会议不存在' };
export const NOT_A_MEMBER = { result: 303403, msg: '您不在该会议中' };
export const REMOVED = { result: 303012, msg: '您已被移出会议' };
export const BUSY = { result: 500, msg: '系统繁忙' };
export const OTHER_GROUP = { result: 303055, msg: '您不能加入该讨论组' };

/** A member list in which the user is in the waiting room. */
export const USER_WAITS = memberList({ ...SELF, mem_type: 3 });
/** A member list without the user. */
export const USER_MISSING = memberList({ memid: 'B', mem_type: 1 });

export const MEETING = { uuid: 'U', accid: '', conf_type: 1, capacity: 9 };
export const GROUP = { uuid: 'G', name: '一组' };
/** The service's record of the group. */
export const GROUP_RECORD = {
  uuid: 'G',
  conf_type: 5,
  group: { master_uuid: 'U', state: GroupState.running },
};

/** The meeting lets new members decide whether they are muted. */
export const UNMUTED = { join_type: JoinType.join, is_audio_off: 0, is_video_off: 0 };

/** The service's responses while the user is in the meeting. */
export const USER_INSIDE = { '/participants': memberList(SELF), '/U': success(MEETING) };
export const OTHER_RESPONSES = {
  '/create-conference': success({ wss_url: 'W' }),
  '/join-conference': success({ wss_url: 'W' }),
  // the service rejects a join of the room in which the user already is
  '/conferences/join': NOT_A_MEMBER,
  '/U/get': success(),
  '/msg': success(),
};

/** The response to a join request, or a function that returns it. `undefined` stands for a network error. */
export type JoinResponse = (input: Input) => object | undefined;
export const joinResponse = (uuid: string, join_type = JoinType.join) =>
  success({ conf: { ...MEETING, uuid }, mem: SELF, join_param: { join_type, is_audio_off: 1 } });
export const admitToAnyRoom: JoinResponse = ({ uuid }) => joinResponse(String(uuid));

export const IN_MEETING = { name: 'inMeeting' };
export const WAITING = { name: 'waitingRoom' };
export const MOVING_TO_GROUP = { goal: { to: 'group', groupName: '一组' } };
export const overStage = (message: string) => ({ name: 'over', message });

/** Joins the meeting, for which the service has already admitted the user. */
export function join(reply: CreateMeetSucModel = {}, options?: Partial<JoinOptions>) {
  const join_param = { join_type: JoinType.join };
  meetingSession = joinWith({ conf: MEETING, join_param, ...reply }, createRoomClient, options);
}

/** Joins the meeting, where the user unmutes, or its waiting room. */
export async function joinUntil(name: 'inMeeting' | 'waitingRoom', responses: object = USER_INSIDE) {
  const join_type = name === 'inMeeting' ? JoinType.join : JoinType.waitingRoom;
  respond({ ...OTHER_RESPONSES, ...responses });
  join({ join_param: { join_type } });
  await time.advance(1000);
  expect(currentRoom().stage.value.name).toBe(name);
  (currentRoom().roomClient.engine.own.isMyAudioMuted as Signal<boolean>).value = false;
}

/** Joins the meeting and then a group. Afterwards, `responses` apply as well. */
export async function joinUntilInGroup(responses: object) {
  await joinUntil('inMeeting');
  const admit = ({ uuid }: Input) =>
    success({
      conf: uuid === 'G' ? { ...MEETING, ...GROUP_RECORD } : MEETING,
      mem: SELF,
      join_param: { join_type: JoinType.join },
      token: `for ${uuid}`,
    });
  const all = { ...OTHER_RESPONSES, '/conferences/join': admit, ...USER_INSIDE, '/G': success(GROUP_RECORD) };
  respond(all);
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  await time.advance(1000);
  expect([uuidAndStage(), session.meetingToken]).toEqual([['G', IN_MEETING], 'for G']);
  respond({ ...responses, ...all });
}

/** Starts moving from the main meeting, which has the password 123, to a group. Returns the notices during `ms`. */
export async function moveToGroup(admit: JoinResponse, responses: object = {}, ms = 1000) {
  await joinUntil('inMeeting');
  currentRoom().changeInfo({ password: '123' });
  const notices: string[] = [];
  const stop = meetingSession.switcher.room.subscribe((room) => {
    room?.events.on('notice', ({ text }) => void notices.push(text), room.signal);
  });
  respond({
    ...OTHER_RESPONSES,
    ...USER_INSIDE,
    '/G': success({ ...MEETING, uuid: 'G' }),
    '/conferences/join': admit,
    ...responses,
  });
  media.joins = [];
  void currentRoom().joinMeetingGroupDiscussion(GROUP);
  await time.advance(ms);
  stop();
  return notices;
}

/** The push channel reconnects, and the client fetches what it has missed. */
export async function reconnectPush(ms = 6000) {
  webSocketManager.events.emit('connected');
  await time.advance(ms);
}
