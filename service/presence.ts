import { randomUUID } from 'node:crypto';
import { Role } from '../src/api/records/member';
import { clock } from '../src/core/clock';
import { tell, tellMembers } from './announce';
import type { PushHost } from './Push';
import { identify } from './router';
import type { Site } from './Site';
import type { MediaStatus, SfuHost } from './sfu';
import { type Meeting, type Member, MemType, type Presence, type User } from './World';

const returnAfterLeaveNotice = 5000;
const returnAfterLoss = 120_000;

export const now = () => Math.floor(clock.now() / 1000);

/** A member and the meeting or group in which it is now. */
export function whereIs({ world }: Site, memid: string): { meeting: Meeting; member: Member } | undefined {
  for (const meeting of world.meetings.values()) {
    const member = meeting.members.get(memid);
    if (member) return { meeting, member };
  }
  return undefined;
}

export function newMember(user: Pick<User, 'id' | 'utel'>, username: string): Member {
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
    join_time: now(),
    left_time: 0,
  };
}

export function enter(site: Site, meeting: Meeting, member: Member, presence: Presence) {
  site.world.presence.set(member.memid, presence);
  meeting.members.set(member.memid, member);
  if (member.mem_type === MemType.waiting) {
    tellMembers(site, meeting, 'user.joined_waiting_room', { memlist: [member] });
  } else {
    tellMembers(site, meeting, 'user.joined', { memlist: [member] });
    if (member.userid === meeting.creator) makeHost(site, meeting, member);
  }
  if (!site.push.isConnected(presence.session)) awaitReturn(site, member.memid, returnAfterLoss);
}

export function hostOf(meeting: Meeting) {
  return [...meeting.members.values()].find((member) => member.role === Role.host);
}

export function makeHost(site: Site, meeting: Meeting, member: Member) {
  const before = hostOf(meeting);
  if (before === member) return;
  if (before) before.role = Role.attendee;
  member.role = Role.host;
  const memlist = [member, before].flatMap((one) => (one ? [{ memid: one.memid, role: one.role }] : []));
  tellMembers(site, meeting, 'user.role_changed', { memlist });
}

/** Takes a member out of its meeting for good. */
export function remove(site: Site, memid: string) {
  const place = whereIs(site, memid);
  site.world.presence.get(memid)?.giveUp?.();
  site.world.presence.delete(memid);
  if (!place) return;
  const { meeting, member } = place;
  meeting.members.delete(memid);
  site.sfu.removePeer(meeting.uuid, memid);
  const waiting = member.mem_type === MemType.waiting;
  tellMembers(site, meeting, waiting ? 'user.left_waiting_room' : 'user.left', { memlist: [{ memid }] });
  if (member.role === Role.host) appointHost(site, meeting);
  const empty = ![...meeting.members.values()].some(({ mem_type }) => mem_type === MemType.meeting);
  if (empty && !meeting.permanent) end(site, meeting);
}

/** The host has left: a co-host follows, else who has been there longest. */
function appointHost(site: Site, meeting: Meeting) {
  const [next] = [...meeting.members.values()]
    .filter(({ mem_type }) => mem_type === MemType.meeting)
    .sort((a, b) => a.role - b.role || a.join_time - b.join_time);
  if (next) makeHost(site, meeting, next);
}

export function end(site: Site, meeting: Meeting) {
  tell(site, meeting, meeting.members.values(), 'conf.ended');
  site.sfu.releaseRoom(meeting.uuid);
  for (const memid of meeting.members.keys()) {
    site.world.presence.get(memid)?.giveUp?.();
    site.world.presence.delete(memid);
  }
  site.world.meetings.delete(meeting.uuid);
  if (!meeting.permanent) return;
  const again = { ...meeting, uuid: randomUUID(), conf_seq: 0, mem_seq: 0, log: [], start_time: now() };
  site.world.meetings.set(again.uuid, { ...again, members: new Map(), banned: new Set() });
}

/** A member that is away is gone when it does not come back in time. */
export function awaitReturn(site: Site, memid: string, ms: number) {
  const presence = site.world.presence.get(memid);
  if (!presence) return;
  presence.giveUp?.();
  presence.giveUp = clock.after(ms, () => remove(site, memid));
}

export function isBack(site: Site, memid: string) {
  const presence = site.world.presence.get(memid);
  presence?.giveUp?.();
  delete presence?.giveUp;
}

const ofSession = (site: Site, session: string) =>
  [...site.world.presence].flatMap(([memid, presence]) => (presence.session === session ? [memid] : []));

/** What the push channel learns of the people on it. */
export const pushHost = (site: Site): PushHost => ({
  identify: (token) => identify(site, token).claims,
  connected(session) {
    for (const memid of ofSession(site, session)) isBack(site, memid);
  },
  disconnected(session, closed) {
    for (const memid of ofSession(site, session)) {
      if (closed) remove(site, memid);
      else if (!site.world.presence.get(memid)?.media) awaitReturn(site, memid, returnAfterLoss);
    }
  },
  notice(session, { tomemid, minfo }) {
    if (site.world.presence.get(tomemid)?.session !== session) return;
    if (minfo === 'join') isBack(site, tomemid);
    if (minfo === 'leave') awaitReturn(site, tomemid, returnAfterLeaveNotice);
  },
});

/** The media of one member changed: everybody's record of it follows. */
function updateMedia(site: Site, meeting: Meeting, member: Member, status: MediaStatus) {
  const before = { ...member };
  Object.assign(member, status);
  const { memid, audio_status, audio_type, video_status, video_type, share_status, share_type } = member;
  const changed = (...keys: (keyof MediaStatus)[]) => keys.some((key) => before[key] !== member[key]);
  if (changed('audio_status', 'audio_type')) {
    tellMembers(site, meeting, 'user.audio_changed', { memlist: [{ memid, audio_status, audio_type }] });
  }
  if (changed('video_status', 'video_type')) {
    tellMembers(site, meeting, 'user.video_changed', { memlist: [{ memid, video_status, video_type }] });
  }
  if (changed('share_status', 'share_type')) {
    const event = share_status ? 'user.share_started' : 'user.share_stoped';
    tellMembers(site, meeting, event, { memlist: [{ memid, share_status, share_type }] });
  }
}

/** The SFU's "leave" of somebody who goes on to the waiting room or another room of the meeting. */
const movesOn = [5, 8];

/** What the SFU learns of the people in its rooms. */
export const sfuHost = (site: Site): SfuHost => ({
  joined(_, memid) {
    const presence = site.world.presence.get(memid);
    if (presence) presence.media = true;
    isBack(site, memid);
  },
  mediaStatus(uuid, memid, status) {
    const meeting = site.world.meetings.get(uuid);
    const member = meeting?.members.get(memid);
    if (meeting && member) updateMedia(site, meeting, member, status);
  },
  left(_, memid, status) {
    const presence = site.world.presence.get(memid);
    if (presence) presence.media = false;
    if (!movesOn.includes(status)) remove(site, memid);
  },
});
