import { randomUUID } from 'node:crypto';
import type { Settings } from '../src/api/records/meeting';
import { DeviceType, MemType, Role } from '../src/api/records/member';
import { presentIn, tell, tellMeeting, tellMembers } from './announce';
import { startOf } from './planned';
import { everybodyIn, hostOf, isGuest, mainOf, newMeeting, now, type Place, roomsOf, whereIs } from './rooms';
import type { Site } from './Site';
import type { Meeting, Member, Presence, World } from './World';

/** How long people have to leave the media room by themselves, before the SFU ends their connection. */
const timeToLeave = 3000;
/** People are warned that the meeting ends soon. */
const warning = 600;

const listEvent = ([first]: Member[], what: 'joined' | 'left') =>
  first?.mem_type === MemType.waiting ? `user.${what}_waiting_room` : `user.${what}`;

/** Who is in which group has changed: whoever looks at that, in any room, asks for it again. */
export function tellGroups(site: Site, meeting: Meeting) {
  if (!meeting.group.group_list_info?.length) return;
  for (const room of roomsOf(site.world, meeting)) tell(site, room, presentIn(room), 'conf.group_mem_change');
}

const phones = [DeviceType.phone, DeviceType.phoneWithVideo];

/** Puts members into a room, all of them inside or all at its door, and tells the people there. */
export function putInto(site: Site, room: Meeting, members: Member[]) {
  for (const member of members) {
    const { memid, mem_type, mem_device_type } = member;
    room.members.set(memid, member);
    if (mem_type === MemType.meeting && phones.includes(mem_device_type))
      site.sfu.tellPhone(room.uuid, memid);
  }
  // whoever missed this hears later how they came, not how they are by then
  const memlist = members.map((member) => ({ ...member }));
  tellMembers(site, room, listEvent(members, 'joined'), { memlist });
  tellGroups(site, room);
}

/** Takes members out of a room in the same way. */
export function takeFrom(site: Site, room: Meeting, members: Member[]) {
  for (const { memid } of members) room.members.delete(memid);
  tellMembers(site, room, listEvent(members, 'left'), { memlist: members.map(({ memid }) => ({ memid })) });
  for (const member of members) endMedia(site, room, member);
}

/** Applications leave the media room by themselves, if they do as they are told. */
function endMedia(site: Site, room: Meeting, member: Member) {
  Object.assign(member, { audio_status: 0, video_status: 0, share_status: 0 });
  const presence = site.world.presence.get(member.memid);
  if (presence) presence.media = false;
  const media = site.sfu.peersOf(room.uuid, member.memid);
  const leave = () => {
    for (const peer of media) peer.end();
  };
  if (isGuest(member)) leave();
  else site.later(timeToLeave, leave);
}

/** Moves a member into another room of its meeting. */
export function moveTo(site: Site, { room, member }: Place, target: Meeting) {
  takeFrom(site, room, [member]);
  member.is_group = Number(target !== mainOf(site.world, target));
  putInto(site, target, [member]);
}

/** Ends a membership for as long as they don't ask to join again. */
export function stepOut(site: Site, { room, member }: Place) {
  const presence = site.world.presence.get(member.memid);
  if (!presence || presence.isOut) return;
  takeFrom(site, room, [member]);
  room.members.set(member.memid, member);
  presence.isOut = true;
}

/** Gives members new values, and tells everybody in their room. */
export function change(site: Site, event: string, places: Place[], values: Partial<Member>) {
  for (const room of new Set(places.map((place) => place.room))) {
    const members = places.filter((place) => place.room === room).map(({ member }) => member);
    for (const member of members) Object.assign(member, values);
    const memlist = members.map(({ memid, mem_type }) => ({ memid, mem_type, ...values }));
    tellMembers(site, room, event, { memlist });
  }
}

/** These hold in the main room and all groups, wherever the host is. */
export const groupSettings = ['is_allow_group_auto_join', 'is_allow_group_return', 'is_allow_group_select'];

/** What is settled in the main room holds in its groups as well, but not the other way round. */
export function changeSettings(site: Site, meeting: Meeting, changes: Settings) {
  const isMain = mainOf(site.world, meeting) === meeting;
  for (const room of roomsOf(site.world, meeting)) {
    const held = Object.entries(changes).filter(
      ([key]) => isMain || room === meeting || groupSettings.includes(key),
    );
    if (!held.length) continue;
    const settings: Settings = Object.fromEntries(held);
    Object.assign(room.settings, settings);
    if ('is_mute_all' in settings) {
      for (const memid of room.members.keys()) {
        const presence = site.world.presence.get(memid);
        delete presence?.muted;
        if (!settings.is_mute_all) delete presence?.isToBeSilent;
      }
    }
    tellMeeting(site, room, 'conf.setting_changed', { settings });
  }
}

export function enter(site: Site, meeting: Meeting, member: Member, presence: Presence) {
  site.world.presence.set(member.memid, presence);
  putInto(site, meeting, [member]);
  if (member.userid === meeting.creator) makeHost(site, meeting, member);
}

/** Roles hold in the main room and all groups. */
export function setRole(site: Site, meeting: Meeting, ...changes: { member: Member; role: Role }[]) {
  for (const { member, role } of changes) {
    member.role = role;
    if (role !== Role.attendee) member.is_handsup = 0;
  }
  const memlist = changes.map(({ member: { memid, role } }) => ({ memid, role }));
  for (const room of roomsOf(site.world, meeting)) tellMembers(site, room, 'user.role_changed', { memlist });
}

export function makeHost(site: Site, meeting: Meeting, member: Member) {
  const before = hostOf(site.world, meeting);
  if (before === member) return;
  const demoted = before ? [{ member: before, role: Role.attendee }] : [];
  setRole(site, meeting, { member, role: Role.host }, ...demoted);
}

/** Notes somebody's time in the meeting, which ends also when they are sent back to its door. */
export function noteStay(main: Meeting, member: Member) {
  if (member.mem_type === MemType.meeting) main.stays.push({ ...member, left_time: now() });
}

/** Nobody waits for a member any more. */
function endStay({ presence }: World, main: Meeting, member: Member) {
  presence.get(member.memid)?.giveUp?.();
  presence.delete(member.memid);
  noteStay(main, member);
}

/** Takes a member out of the meeting for good. */
export function remove(site: Site, memid: string) {
  const { world } = site;
  const place = whereIs(world, memid);
  if (!place) return;
  const { room, member } = place;
  const main = mainOf(world, room);
  endStay(world, main, member);
  takeFrom(site, room, [member]);
  tellGroups(site, room);
  // Who was called by phone becomes no host, and keeps only those meetings open that always are.
  const everybody = everybodyIn(world, main);
  const [next] = everybody
    .filter((one) => one.mem_type === MemType.meeting && !isGuest(one))
    .sort((a, b) => a.role - b.role || a.join_time - b.join_time);
  if (!next && !(main.again && everybody.length)) end(site, main);
  else if (next && member.role === Role.host) makeHost(site, main, next);
}

/** Ends a meeting with all its groups, and its plan, unless it was a trial run before that begins. */
export function end(site: Site, meeting: Meeting) {
  const { world } = site;
  const main = mainOf(world, meeting);
  const plan = [...world.reservations.values()].find(({ uuid }) => uuid === main.uuid);
  const isTrial = plan && startOf(plan) > now();
  for (const room of roomsOf(world, main)) {
    tell(site, room, room.members.values(), 'conf.ended');
    site.later(timeToLeave, site.sfu.releaseRoom(room.uuid));
    for (const member of room.members.values()) endStay(world, main, member);
    world.meetings.delete(room.uuid);
  }
  if (plan && !isTrial) world.reservations.delete(plan.reserve_id);
  const { again, ...over } = main;
  // the plan's id is that of the meeting to come
  if (isTrial) over.uuid = randomUUID();
  if (main.stays.length) world.past.unshift({ ...over, end_time: now(), members: new Map(), log: [] });
  if (again) open(site, newMeeting(world.users.get(Number(main.creator))!, main.confid, { ...again, again }));
}

/** Runs once after `ms`, if the meeting still runs then. */
export function laterIn(site: Site, meeting: Meeting, ms: number, run: () => void) {
  site.later(ms, () => {
    if (site.world.meetings.get(meeting.uuid) === meeting) run();
  });
}

/** Seconds that a meeting may take. */
const longest = 24 * 3600;

/** Lets a meeting run, whatever its plan says, up to the longest time. */
export function open(site: Site, meeting: Meeting) {
  site.world.meetings.set(meeting.uuid, meeting);
  if (meeting.again) return;
  laterIn(site, meeting, (longest - warning) * 1000, () => tellMeeting(site, meeting, 'conf.soon_end'));
  laterIn(site, meeting, longest * 1000, () => end(site, meeting));
}
