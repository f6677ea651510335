import { MemType } from '../src/api/records/member';
import { LeaveType, off } from '../src/media/protocol';
import { tell, tellMembers } from './announce';
import { change, remove, stepOut } from './attendance';
import { identify } from './identity';
import type { PushHost } from './Push';
import { mayPublish, sharesToEnd } from './rights';
import { whereIs } from './rooms';
import type { Site } from './Site';
import type { MediaStatus, SfuHost } from './sfu';
import type { Meeting, Member, User } from './World';

const returnAfterLeaveNotice = 5000;
const returnAfterLoss = 120_000;

/** A member that is away is gone when it does not come back in time. */
function awaitReturn(site: Site, memid: string, ms: number) {
  const presence = site.world.presence.get(memid);
  if (!presence) return;
  presence.giveUp?.();
  presence.giveUp = site.later(ms, () => remove(site, memid));
}

function isBack(site: Site, memid: string) {
  const presence = site.world.presence.get(memid);
  if (!presence?.arrived) return awaitReturn(site, memid, returnAfterLoss);
  presence.giveUp?.();
  delete presence.giveUp;
}

export function arrives(site: Site, memid: string) {
  const presence = site.world.presence.get(memid);
  if (presence) presence.arrived = true;
  isBack(site, memid);
}

/** Somebody was let into a room, or sent to the waiting room, where nobody has to arrive. */
export function awaitArrival(site: Site, { memid, mem_type }: Member) {
  const presence = site.world.presence.get(memid);
  if (!presence?.session) return;
  if (presence.hasLeft) return awaitReturn(site, memid, returnAfterLeaveNotice);
  presence.arrived = mem_type === MemType.waiting;
  if (site.push.isConnected(presence.session)) isBack(site, memid);
  else awaitReturn(site, memid, returnAfterLoss);
}

export const sessionsOf = ({ world }: Site, { id }: User) =>
  [...world.presence].flatMap(([memid, { session }]) =>
    whereIs(world, memid)?.member.userid === String(id) ? [session] : [],
  );

/** A sign-in has ended, and with it every place that it had. */
export function leaveAll(site: Site, session: string) {
  for (const memid of ofSession(site, session)) remove(site, memid);
  site.push.disconnect(session);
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
  notice(session, { touuid, tomemid, tomemtype, minfo }) {
    const presence = site.world.presence.get(tomemid);
    if (presence?.session !== session) return;
    presence.hasLeft = minfo === 'leave';
    if (minfo === 'join') return isBack(site, tomemid);
    const place = whereIs(site.world, tomemid);
    // whoever was let in leaves the waiting room, and who moves on the room before
    const isThere = place?.room.uuid === touuid && place.member.mem_type === tomemtype;
    if (isThere && site.otherwise.has('finalLeave')) stepOut(site, place);
    awaitReturn(site, tomemid, returnAfterLeaveNotice);
  },
});

/** The media of one member changed: everybody's record of it follows. */
function updateMedia(site: Site, room: Meeting, member: Member, status: MediaStatus) {
  const before = { ...member };
  Object.assign(member, status);
  const { memid, audio_status, audio_type, video_status, video_type, share_status, share_type } = member;
  const changed = (...keys: (keyof MediaStatus)[]) => keys.some((key) => before[key] !== member[key]);
  if (changed('audio_status', 'audio_type')) {
    tellMembers(site, room, 'user.audio_changed', { memlist: [{ memid, audio_status, audio_type }] });
  }
  if (changed('video_status', 'video_type')) {
    tellMembers(site, room, 'user.video_changed', { memlist: [{ memid, video_status, video_type }] });
  }
  if (changed('share_status', 'share_type')) {
    member.is_allow_whiteboard_change = 0;
    const event = share_status ? 'user.share_started' : 'user.share_stoped';
    tellMembers(site, room, event, { memlist: [{ memid, share_status, share_type }] });
    if (share_status) endShares(site, room, sharesToEnd(room, member));
  }
}

function endShares(site: Site, room: Meeting, members: Member[]) {
  const places = members.map((member) => ({ room, member }));
  if (!site.otherwise.has('endedShare')) tell(site, room, members, 'require.stop_share');
  else if (members.length) change(site, 'user.share_stoped', places, off.screen);
}

/** The SFU's "leave" of somebody who goes on to the waiting room or another room of the meeting. */
const movesOn = [LeaveType.toWaitingRoom, LeaveType.betweenGroups];

/** What the SFU learns of the people in its rooms. */
export const sfuHost = (site: Site): SfuHost => ({
  joined(_, memid) {
    const presence = site.world.presence.get(memid);
    if (presence) presence.media = true;
    arrives(site, memid);
  },
  mediaStatus(uuid, memid, status) {
    const room = site.world.meetings.get(uuid);
    const member = room?.members.get(memid);
    if (room && member) updateMedia(site, room, member, status);
  },
  mayPublish(uuid, memid, source) {
    const room = site.world.meetings.get(uuid);
    const member = room?.members.get(memid);
    return !!room && !!member && mayPublish(site.world, { room, member }, source);
  },
  isToBeSilent: (_, memid) => site.world.presence.get(memid)?.isToBeSilent === true,
  saysSilent(_, memid) {
    delete site.world.presence.get(memid)?.isToBeSilent;
  },
  left(uuid, memid, status) {
    // It may be in another room by now, or at the door.
    const place = whereIs(site.world, memid);
    if (place?.room.uuid !== uuid || place.member.mem_type === MemType.waiting) return;
    const presence = site.world.presence.get(memid);
    if (presence) presence.media = false;
    if (!movesOn.includes(status)) remove(site, memid);
    else if (status === LeaveType.betweenGroups && site.otherwise.has('leftMembership')) stepOut(site, place);
  },
});
