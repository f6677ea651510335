import { randomUUID } from 'node:crypto';
import type { Settings } from '../src/api/records/meeting';
import { DeviceType, MemType, Role } from '../src/api/records/member';
import { broadcastMeetingEvent, broadcastMemberEvent, membersInside, notify } from './announce';
import type { MeetingServer } from './MeetingServer';
import {
  allMembers,
  findPlace,
  hostOf,
  isBot,
  mainMeetingOf,
  newMeeting,
  nowInSeconds,
  type Place,
  roomsOf,
} from './rooms';
import type { Meeting, Member, Presence, Store } from './Store';
import { startOf } from './scheduled';

/** After this time, the SFU closes the connection of a client that hasn't left the media room by itself. */
const LEAVE_TIMEOUT_MS = 3000;
/** How long before its end the meeting warns its members. */
const END_WARNING_SECONDS = 600;

const memberEventName = ([first]: Member[], what: 'joined' | 'left') =>
  first?.mem_type === MemType.waiting ? `user.${what}_waiting_room` : `user.${what}`;

/** Tells all rooms that the members of the groups have changed. Clients that show the groups load them again. */
export function broadcastGroupChange(server: MeetingServer, meeting: Meeting) {
  if (!meeting.group.group_list_info?.length) return;
  for (const room of roomsOf(server.store, meeting))
    notify(server, room, membersInside(room), 'conf.group_mem_change');
}

const PHONE_TYPES = [DeviceType.phone, DeviceType.phoneWithVideo];

/** Adds members to a room, or to its waiting room if they wait, and tells the members there. */
export function addToRoom(server: MeetingServer, room: Meeting, members: Member[]) {
  for (const member of members) {
    const { memid, mem_type, mem_device_type } = member;
    room.members.set(memid, member);
    if (mem_type === MemType.meeting && PHONE_TYPES.includes(mem_device_type))
      server.sfu.announcePhone(room.uuid, memid);
  }
  // copies, because clients may fetch this message later, and the members may have changed by then
  const memlist = members.map((member) => ({ ...member }));
  broadcastMemberEvent(server, room, memberEventName(members, 'joined'), { memlist });
  broadcastGroupChange(server, room);
}

/** Removes members from a room or its waiting room, and tells the members there. */
export function removeFromRoom(server: MeetingServer, room: Meeting, members: Member[]) {
  const everybody = membersInside(room);
  for (const { memid } of members) room.members.delete(memid);
  const memlist = members.map(({ memid }) => ({ memid }));
  const receivers = server.variants.has('ownLeaving') ? everybody : undefined;
  broadcastMemberEvent(server, room, memberEventName(members, 'left'), { memlist }, receivers);
  for (const member of members) endMedia(server, room, member);
}

/** Removes the member from the media room. Clients get some time to leave it by themselves. */
function endMedia(server: MeetingServer, room: Meeting, member: Member) {
  Object.assign(member, { audio_status: 0, video_status: 0, share_status: 0 });
  const presence = server.store.presence.get(member.memid);
  // until the client has joined the media room of its next room
  if (presence) Object.assign(presence, { media: false, arrived: false });
  const peers = server.sfu.peersOf(room.uuid, member.memid);
  const disconnect = () => {
    for (const peer of peers) peer.end();
  };
  if (isBot(member)) disconnect();
  else server.later(LEAVE_TIMEOUT_MS, disconnect);
}

/** Removes a member from their room until they send a join request. */
export function suspendMember(server: MeetingServer, { room, member }: Place) {
  const presence = server.store.presence.get(member.memid);
  if (!presence || presence.isSuspended) return;
  removeFromRoom(server, room, [member]);
  room.members.set(member.memid, member);
  presence.isSuspended = true;
}

/** Changes members, and pushes the new values to the members of their rooms. */
export function updateMembers(
  server: MeetingServer,
  event: string,
  places: Place[],
  values: Partial<Member>,
) {
  for (const room of new Set(places.map((place) => place.room))) {
    const members = places.filter((place) => place.room === room).map(({ member }) => member);
    for (const member of members) Object.assign(member, values);
    const memlist = members.map(({ memid, mem_type }) => ({ memid, mem_type, ...values }));
    broadcastMemberEvent(server, room, event, { memlist });
  }
}

/** Settings that apply to the main meeting and all groups, wherever the host changes them. */
export const groupSettings = ['is_allow_group_auto_join', 'is_allow_group_return', 'is_allow_group_select'];

/** Changes settings of a room. Changes in the main meeting apply to its groups as well. */
export function changeSettings(server: MeetingServer, meeting: Meeting, changes: Settings) {
  const isMain = mainMeetingOf(server.store, meeting) === meeting;
  for (const room of roomsOf(server.store, meeting)) {
    const changed = Object.entries(changes).filter(
      ([key]) => isMain || room === meeting || groupSettings.includes(key),
    );
    if (!changed.length) continue;
    const settings: Settings = Object.fromEntries(changed);
    Object.assign(room.settings, settings);
    if ('is_mute_all' in settings) {
      for (const memid of room.members.keys()) {
        const presence = server.store.presence.get(memid);
        delete presence?.muted;
        if (!settings.is_mute_all) delete presence?.isMutePending;
      }
    }
    broadcastMeetingEvent(server, room, 'conf.setting_changed', { settings });
  }
}

export function addMember(server: MeetingServer, meeting: Meeting, member: Member, presence: Presence) {
  server.store.presence.set(member.memid, presence);
  addToRoom(server, meeting, [member]);
  if (member.userid === meeting.creator) makeHost(server, meeting, member);
}

/** Changes roles, which are the same in the main meeting and all groups. */
export function setRole(
  server: MeetingServer,
  meeting: Meeting,
  ...changes: { member: Member; role: Role }[]
) {
  for (const { member, role } of changes) {
    member.role = role;
    if (role !== Role.attendee) member.is_handsup = 0;
  }
  const memlist = changes.map(({ member: { memid, role } }) => ({ memid, role }));
  for (const room of roomsOf(server.store, meeting))
    broadcastMemberEvent(server, room, 'user.role_changed', { memlist });
}

export function makeHost(server: MeetingServer, meeting: Meeting, member: Member) {
  const previousHost = hostOf(server.store, meeting);
  if (previousHost === member) return;
  const demoted = previousHost ? [{ member: previousHost, role: Role.attendee }] : [];
  setRole(server, meeting, { member, role: Role.host }, ...demoted);
}

/** Adds a member to the attendance list when they leave the meeting or move to the waiting room. */
export function recordAttendance(main: Meeting, member: Member) {
  if (member.mem_type === MemType.meeting) main.attendance.push({ ...member, left_time: nowInSeconds() });
}

/** Forgets the presence of a member, and adds them to the attendance list. */
function endAttendance({ presence }: Store, main: Meeting, member: Member) {
  presence.get(member.memid)?.cancelRemoval?.();
  presence.delete(member.memid);
  recordAttendance(main, member);
}

/** Removes a member from the meeting. If they were the host, another member becomes host. */
export function removeMember(server: MeetingServer, memid: string) {
  const { store } = server;
  const place = findPlace(store, memid);
  if (!place) return;
  const { room, member } = place;
  const main = mainMeetingOf(store, room);
  endAttendance(store, main, member);
  removeFromRoom(server, room, [member]);
  broadcastGroupChange(server, room);
  // bots can't become host, so a meeting in which only bots are left ends
  const everybody = allMembers(store, main);
  const [next] = everybody
    .filter((one) => one.mem_type === MemType.meeting && !isBot(one))
    .sort((a, b) => a.role - b.role || a.join_time - b.join_time);
  if (!next && !(main.restartWith && everybody.length)) endMeeting(server, main);
  else if (next && member.role === Role.host) makeHost(server, main, next);
}

/**
 * Ends a meeting with all its groups. This also removes its reservation, unless the meeting took place before the
 * scheduled time.
 */
export function endMeeting(server: MeetingServer, meeting: Meeting) {
  const { store } = server;
  const main = mainMeetingOf(store, meeting);
  const reservation = [...store.reservations.values()].find(({ uuid }) => uuid === main.uuid);
  const isEarly = reservation && startOf(reservation) > nowInSeconds();
  for (const room of roomsOf(store, main)) {
    notify(server, room, room.members.values(), 'conf.ended');
    server.later(LEAVE_TIMEOUT_MS, server.sfu.releaseRoom(room.uuid));
    for (const member of room.members.values()) endAttendance(store, main, member);
    store.meetings.delete(room.uuid);
  }
  if (reservation && !isEarly) store.reservations.delete(reservation.reserve_id);
  const { restartWith, ...over } = main;
  // the reservation keeps its uuid, so the meeting that has taken place needs another
  if (isEarly) over.uuid = randomUUID();
  if (main.attendance.length)
    store.past.unshift({ ...over, end_time: nowInSeconds(), members: new Map(), log: [] });
  if (restartWith)
    startMeeting(
      server,
      newMeeting(store.users.get(Number(main.creator))!, main.confid, { ...restartWith, restartWith }),
    );
}

/** Calls `run` after `ms`, unless the meeting has ended before. */
export function scheduleInMeeting(server: MeetingServer, meeting: Meeting, ms: number, run: () => void) {
  server.later(ms, () => {
    if (server.store.meetings.get(meeting.uuid) === meeting) run();
  });
}

const MAX_MEETING_SECONDS = 24 * 3600;

/** Starts a meeting, which ends after the maximum duration at the latest. */
export function startMeeting(server: MeetingServer, meeting: Meeting) {
  server.store.meetings.set(meeting.uuid, meeting);
  if (meeting.restartWith) return;
  scheduleInMeeting(server, meeting, (MAX_MEETING_SECONDS - END_WARNING_SECONDS) * 1000, () =>
    broadcastMeetingEvent(server, meeting, 'conf.soon_end'),
  );
  scheduleInMeeting(server, meeting, MAX_MEETING_SECONDS * 1000, () => endMeeting(server, meeting));
}
