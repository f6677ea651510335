import { randomUUID } from 'node:crypto';
import type { Settings } from '../src/api/records/meeting';
import { DeviceType, MemType, Role } from '../src/api/records/member';
import { broadcastMeetingEvent, broadcastMemberEvent, notify, presentIn } from './announce';
import type { MeetingServer } from './MeetingServer';
import { startOf } from './planned';
import {
  everybodyIn,
  findPlace,
  hostOf,
  isGuest,
  mainOf,
  newMeeting,
  now,
  type Place,
  roomsOf,
} from './rooms';
import type { Meeting, Member, Presence, Store } from './Store';

/** How long people have to leave the media room by themselves, before the SFU ends their connection. */
const LEAVE_TIMEOUT_MS = 3000;
/** People are warned that the meeting ends soon. */
const warning = 600;

const listEvent = ([first]: Member[], what: 'joined' | 'left') =>
  first?.mem_type === MemType.waiting ? `user.${what}_waiting_room` : `user.${what}`;

/** Who is in which group has changed: whoever looks at that, in any room, asks for it again. */
export function broadcastGroupChange(server: MeetingServer, meeting: Meeting) {
  if (!meeting.group.group_list_info?.length) return;
  for (const room of roomsOf(server.store, meeting))
    notify(server, room, presentIn(room), 'conf.group_mem_change');
}

const phones = [DeviceType.phone, DeviceType.phoneWithVideo];

/** Puts members into a room, all of them inside or all at its door, and tells the people there. */
export function addToRoom(server: MeetingServer, room: Meeting, members: Member[]) {
  for (const member of members) {
    const { memid, mem_type, mem_device_type } = member;
    room.members.set(memid, member);
    if (mem_type === MemType.meeting && phones.includes(mem_device_type))
      server.sfu.tellPhone(room.uuid, memid);
  }
  // whoever missed this hears later how they came, not how they are by then
  const memlist = members.map((member) => ({ ...member }));
  broadcastMemberEvent(server, room, listEvent(members, 'joined'), { memlist });
  broadcastGroupChange(server, room);
}

/** Takes members out of a room in the same way. */
export function removeFromRoom(server: MeetingServer, room: Meeting, members: Member[]) {
  for (const { memid } of members) room.members.delete(memid);
  broadcastMemberEvent(server, room, listEvent(members, 'left'), {
    memlist: members.map(({ memid }) => ({ memid })),
  });
  for (const member of members) endMedia(server, room, member);
}

/** Applications leave the media room by themselves, if they do as they are told. */
function endMedia(server: MeetingServer, room: Meeting, member: Member) {
  Object.assign(member, { audio_status: 0, video_status: 0, share_status: 0 });
  const presence = server.store.presence.get(member.memid);
  // in the next room, they have to arrive again
  if (presence) Object.assign(presence, { media: false, arrived: false });
  const media = server.sfu.peersOf(room.uuid, member.memid);
  const leave = () => {
    for (const peer of media) peer.end();
  };
  if (isGuest(member)) leave();
  else server.later(LEAVE_TIMEOUT_MS, leave);
}

/** Moves a member into another room of its meeting. */
export function moveTo(server: MeetingServer, { room, member }: Place, target: Meeting) {
  removeFromRoom(server, room, [member]);
  member.is_group = Number(target !== mainOf(server.store, target));
  addToRoom(server, target, [member]);
}

/** Ends a membership for as long as they don't ask to join again. */
export function suspend(server: MeetingServer, { room, member }: Place) {
  const presence = server.store.presence.get(member.memid);
  if (!presence || presence.isSuspended) return;
  removeFromRoom(server, room, [member]);
  room.members.set(member.memid, member);
  presence.isSuspended = true;
}

/** Gives members new values, and tells everybody in their room. */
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

/** These hold in the main room and all groups, wherever the host is. */
export const groupSettings = ['is_allow_group_auto_join', 'is_allow_group_return', 'is_allow_group_select'];

/** What is settled in the main room holds in its groups as well, but not the other way round. */
export function changeSettings(server: MeetingServer, meeting: Meeting, changes: Settings) {
  const isMain = mainOf(server.store, meeting) === meeting;
  for (const room of roomsOf(server.store, meeting)) {
    const held = Object.entries(changes).filter(
      ([key]) => isMain || room === meeting || groupSettings.includes(key),
    );
    if (!held.length) continue;
    const settings: Settings = Object.fromEntries(held);
    Object.assign(room.settings, settings);
    if ('is_mute_all' in settings) {
      for (const memid of room.members.keys()) {
        const presence = server.store.presence.get(memid);
        delete presence?.muted;
        if (!settings.is_mute_all) delete presence?.isToBeSilent;
      }
    }
    broadcastMeetingEvent(server, room, 'conf.setting_changed', { settings });
  }
}

export function enter(server: MeetingServer, meeting: Meeting, member: Member, presence: Presence) {
  server.store.presence.set(member.memid, presence);
  addToRoom(server, meeting, [member]);
  if (member.userid === meeting.creator) makeHost(server, meeting, member);
}

/** Roles hold in the main room and all groups. */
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
  const before = hostOf(server.store, meeting);
  if (before === member) return;
  const demoted = before ? [{ member: before, role: Role.attendee }] : [];
  setRole(server, meeting, { member, role: Role.host }, ...demoted);
}

/** Notes somebody's time in the meeting, which ends also when they are sent back to its door. */
export function recordAttendance(main: Meeting, member: Member) {
  if (member.mem_type === MemType.meeting) main.attendance.push({ ...member, left_time: now() });
}

/** Nobody waits for a member any more. */
function endAttendance({ presence }: Store, main: Meeting, member: Member) {
  presence.get(member.memid)?.cancelRemoval?.();
  presence.delete(member.memid);
  recordAttendance(main, member);
}

/** Takes a member out of the meeting for good. */
export function remove(server: MeetingServer, memid: string) {
  const { store } = server;
  const place = findPlace(store, memid);
  if (!place) return;
  const { room, member } = place;
  const main = mainOf(store, room);
  endAttendance(store, main, member);
  removeFromRoom(server, room, [member]);
  broadcastGroupChange(server, room);
  // Who was called by phone becomes no host, and keeps only those meetings open that always are.
  const everybody = everybodyIn(store, main);
  const [next] = everybody
    .filter((one) => one.mem_type === MemType.meeting && !isGuest(one))
    .sort((a, b) => a.role - b.role || a.join_time - b.join_time);
  if (!next && !(main.restartWith && everybody.length)) end(server, main);
  else if (next && member.role === Role.host) makeHost(server, main, next);
}

/** Ends a meeting with all its groups, and its plan, unless it was a trial run before that begins. */
export function end(server: MeetingServer, meeting: Meeting) {
  const { store } = server;
  const main = mainOf(store, meeting);
  const plan = [...store.reservations.values()].find(({ uuid }) => uuid === main.uuid);
  const isTrial = plan && startOf(plan) > now();
  for (const room of roomsOf(store, main)) {
    notify(server, room, room.members.values(), 'conf.ended');
    server.later(LEAVE_TIMEOUT_MS, server.sfu.releaseRoom(room.uuid));
    for (const member of room.members.values()) endAttendance(store, main, member);
    store.meetings.delete(room.uuid);
  }
  if (plan && !isTrial) store.reservations.delete(plan.reserve_id);
  const { restartWith, ...over } = main;
  // the plan's id is that of the meeting to come
  if (isTrial) over.uuid = randomUUID();
  if (main.attendance.length) store.past.unshift({ ...over, end_time: now(), members: new Map(), log: [] });
  if (restartWith)
    open(
      server,
      newMeeting(store.users.get(Number(main.creator))!, main.confid, { ...restartWith, restartWith }),
    );
}

/** Runs once after `ms`, if the meeting still runs then. */
export function laterIn(server: MeetingServer, meeting: Meeting, ms: number, run: () => void) {
  server.later(ms, () => {
    if (server.store.meetings.get(meeting.uuid) === meeting) run();
  });
}

/** Seconds that a meeting may take. */
const longest = 24 * 3600;

/** Lets a meeting run, whatever its plan says, up to the longest time. */
export function open(server: MeetingServer, meeting: Meeting) {
  server.store.meetings.set(meeting.uuid, meeting);
  if (meeting.restartWith) return;
  laterIn(server, meeting, (longest - warning) * 1000, () =>
    broadcastMeetingEvent(server, meeting, 'conf.soon_end'),
  );
  laterIn(server, meeting, longest * 1000, () => end(server, meeting));
}
