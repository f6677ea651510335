import { randomInt, randomUUID } from 'node:crypto';
import { ConferenceType, type Settings } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { ResultCode } from '../src/api/resultCodes';
import { clock } from '../src/core/clock';
import { toWire } from '../src/core/dates';
import { Refusal } from './Refusal';
import type { Meeting, Member, Store, User } from './Store';

/** The current time in seconds since 1970. */
export const nowInSeconds = () => Math.floor(clock.now() / 1000);
/** Converts seconds since 1970 to the date format of the API. */
export const dateTime = (seconds: number) => toWire(new Date(seconds * 1000));

export const defaultSettings: Settings = {
  participant_join_mute_type: 0,
  is_open_participant_video_when_join: 1,
  is_allow_unmute_self: 1,
  is_allow_open_video_self: 1,
  is_mute_all: 0,
  is_allow_join_before_host: 1,
  is_enable_waiting_room: 0,
  share_priviledge_type: 3,
  chat_priviledge_type: 1,
  is_lock: 0,
  local_recording_priviledge_type: 0,
  is_allow_rename_self: 1,
  is_allow_kickout_rejoin: 0,
  cloud_recording_mode: 0,
  is_cloud_recording_audio: 0,
  is_allow_whiteboard_change: 0,
  is_allow_group_meeting: 0,
  is_allow_group_return: 0,
  is_allow_group_select: 0,
  is_allow_group_auto_join: 0,
  water_mark_mode: 0,
  water_mark_alpha: 0,
};

export function newMeeting(
  creator: Pick<User, 'id' | 'username' | 'utel'>,
  confid: string,
  given: Partial<Meeting> = {},
): Meeting {
  return {
    uuid: randomUUID(),
    confid,
    theme: `${creator.username}的会议`,
    password: '',
    accid: '-1',
    conf_type: ConferenceType.video,
    schedule_type: 0,
    creator: String(creator.id),
    username: creator.username,
    usertel: creator.utel,
    create_time: nowInSeconds(),
    start_time: nowInSeconds(),
    end_time: nowInSeconds() + 24 * 3600,
    capacity: 1000,
    cloud_recording_status: 0,
    local_recording_num: 0,
    conf_seq: 0,
    mem_seq: 0,
    log: [],
    members: new Map(),
    banned: new Set(),
    attendance: [],
    recorded: false,
    summary: '',
    signinid: '',
    ...given,
    group: { state: 0, group_list_info: [], ...given.group },
    settings: { ...defaultSettings, ...given.settings },
  };
}

/** Returns the running meeting or group with this uuid, or the meeting with this number. */
export const findMeeting = (store: Store, id: string) =>
  store.meetings.get(id) ??
  [...store.meetings.values()].find(({ confid, group }) => confid === id && !group.master_uuid);

export function requireMeeting(store: Store, id = ''): Meeting {
  const meeting = findMeeting(store, id);
  if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议不存在或已结束');
  return meeting;
}

/**
 * Returns the ids of users who use a meeting number: as their personal number, or for a scheduled or running meeting.
 */
export const ownersOf = (store: Store, confid: string): string[] => [
  ...[...store.users.values()]
    .filter(({ meetingid }) => String(meetingid) === confid)
    .map(({ id }) => String(id)),
  ...[...store.reservations.values()].filter((one) => one.confid === confid).map(({ operator }) => operator),
  ...[...store.meetings.values()].filter((one) => one.confid === confid).map(({ creator }) => creator),
];

export function freeNumber(store: Store): string {
  const confid = String(randomInt(10_000_000, 100_000_000));
  return ownersOf(store, confid).length ? freeNumber(store) : confid;
}

/** Whether the user has created the meeting, or is or was a member. */
export const hasTakenPart = ({ creator, attendance, members }: Meeting, { id }: User) =>
  [creator, ...[...attendance, ...members.values()].map(({ userid }) => userid)].includes(String(id));

/** Returns the main meeting of a group, or the meeting itself. */
export const mainMeetingOf = (store: Store, meeting: Meeting): Meeting =>
  store.meetings.get(meeting.group.master_uuid ?? '') ?? meeting;

/** Returns the current breakout groups of a meeting. */
export const groupsOf = (store: Store, meeting: Meeting): Meeting[] =>
  (meeting.group.group_list_info ?? []).flatMap(({ uuid = '' }) => store.meetings.get(uuid) ?? []);

/** Returns the main meeting and all its groups, including removed ones, in which members may still be. */
export function roomsOf(store: Store, meeting: Meeting): Meeting[] {
  const main = mainMeetingOf(store, meeting);
  return [...store.meetings.values()].filter((room) => mainMeetingOf(store, room) === main);
}

/** Returns the members that the service lists in a room. Suspended ones are missing until they send a join request. */
export const listedMembers = ({ presence }: Store, { members }: Meeting): Member[] =>
  [...members.values()].filter(({ memid }) => !presence.get(memid)?.isSuspended);

export const allMembers = (store: Store, meeting: Meeting): Member[] =>
  roomsOf(store, meeting).flatMap(({ members }) => [...members.values()]);

/** Whether the service simulates this member. See `bots.ts`. */
export const isBot = ({ userid }: Member) => !userid;

export const hostOf = (store: Store, meeting: Meeting) =>
  allMembers(store, meeting).find((member) => member.role === Role.host);

export interface Place {
  room: Meeting;
  member: Member;
}

/** Returns a member and their current room. */
export function findPlace(store: Store, memid: string): Place | undefined {
  for (const room of store.meetings.values()) {
    const member = room.members.get(memid);
    if (member) return { room, member };
  }
  return undefined;
}

export function newMember(
  user: Pick<User, 'id' | 'utel'>,
  username: string,
  given: Partial<Member> = {},
): Member {
  return {
    userid: String(user.id),
    memid: randomUUID(),
    username,
    usertel: user.utel,
    mem_type: MemType.meeting,
    mem_device_type: 1,
    role: Role.attendee,
    audio_status: 0,
    audio_type: 0,
    video_status: 0,
    video_type: 0,
    share_status: 0,
    share_type: 0,
    is_handsup: 0,
    handsup_reason: '',
    is_spotlight: 0,
    spotlight_seq: 0,
    is_allow_whiteboard_change: 0,
    group_uuid: '',
    is_group: 0,
    is_allow_local_recording: 0,
    local_recording_status: 0,
    share_settings: {},
    join_time: nowInSeconds(),
    left_time: 0,
    ...given,
  };
}
