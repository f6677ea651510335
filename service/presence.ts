import { MemType } from '../src/api/records/member';
import { LeaveType, off } from '../src/media/protocol';
import { broadcastMemberEvent, notify } from './announce';
import { remove, suspend, updateMembers } from './attendance';
import { authenticate } from './identity';
import type { MeetingServer } from './MeetingServer';
import type { PushHost } from './Push';
import { mayPublish, sharesToEnd } from './rights';
import { findPlace } from './rooms';
import type { Meeting, Member, User } from './Store';
import type { MediaStatus, SfuHost } from './sfu';

const returnAfterLeaveNotice = 5000;
const returnAfterLoss = 120_000;
const STOP_SHARE_TIMEOUT_MS = 3000;

/** A member that is away is gone when it does not come back in time. */
function awaitReturn(server: MeetingServer, memid: string, ms: number) {
  const presence = server.store.presence.get(memid);
  if (!presence) return;
  presence.cancelRemoval?.();
  presence.cancelRemoval = server.later(ms, () => remove(server, memid));
}

function isBack(server: MeetingServer, memid: string) {
  const presence = server.store.presence.get(memid);
  if (!presence?.arrived) return awaitReturn(server, memid, returnAfterLoss);
  presence.cancelRemoval?.();
  delete presence.cancelRemoval;
}

export function markArrived(server: MeetingServer, memid: string) {
  const presence = server.store.presence.get(memid);
  if (presence) presence.arrived = true;
  isBack(server, memid);
}

/** Somebody was let into a room, or sent to the waiting room, where nobody has to arrive. */
export function awaitArrival(server: MeetingServer, { memid, mem_type }: Member) {
  const presence = server.store.presence.get(memid);
  if (!presence?.session) return;
  if (presence.hasLeft) return awaitReturn(server, memid, returnAfterLeaveNotice);
  presence.arrived = mem_type === MemType.waiting;
  if (server.push.isConnected(presence.session)) isBack(server, memid);
  else awaitReturn(server, memid, returnAfterLoss);
}

export const sessionsOf = ({ store }: MeetingServer, { id }: User) =>
  [...store.presence].flatMap(([memid, { session }]) =>
    findPlace(store, memid)?.member.userid === String(id) ? [session] : [],
  );

/** A sign-in has ended, and with it every place that it had. */
export function leaveAll(server: MeetingServer, session: string) {
  for (const memid of ofSession(server, session)) remove(server, memid);
  server.push.disconnect(session);
}

const ofSession = (server: MeetingServer, session: string) =>
  [...server.store.presence].flatMap(([memid, presence]) => (presence.session === session ? [memid] : []));

/** What the push channel learns of the people on it. */
export const pushHost = (server: MeetingServer): PushHost => ({
  identify: (token) => authenticate(server, token).claims,
  connected(session) {
    for (const memid of ofSession(server, session)) isBack(server, memid);
  },
  disconnected(session, closed) {
    for (const memid of ofSession(server, session)) {
      if (closed) remove(server, memid);
      else if (!server.store.presence.get(memid)?.media) awaitReturn(server, memid, returnAfterLoss);
    }
  },
  notice(session, { touuid, tomemid, tomemtype, minfo }) {
    const presence = server.store.presence.get(tomemid);
    if (presence?.session !== session) return;
    presence.hasLeft = minfo === 'leave';
    if (minfo === 'join') return isBack(server, tomemid);
    const place = findPlace(server.store, tomemid);
    // whoever was let in leaves the waiting room, and who moves on the room before
    const isThere = place?.room.uuid === touuid && place.member.mem_type === tomemtype;
    if (isThere && server.variants.has('finalLeave')) suspend(server, place);
    awaitReturn(server, tomemid, returnAfterLeaveNotice);
  },
});

/** The media of one member changed: everybody's record of it follows. */
function updateMedia(server: MeetingServer, room: Meeting, member: Member, status: MediaStatus) {
  const before = { ...member };
  Object.assign(member, status);
  const { memid, audio_status, audio_type, video_status, video_type, share_status, share_type } = member;
  const changed = (...keys: (keyof MediaStatus)[]) => keys.some((key) => before[key] !== member[key]);
  if (changed('audio_status', 'audio_type')) {
    broadcastMemberEvent(server, room, 'user.audio_changed', {
      memlist: [{ memid, audio_status, audio_type }],
    });
  }
  if (changed('video_status', 'video_type')) {
    broadcastMemberEvent(server, room, 'user.video_changed', {
      memlist: [{ memid, video_status, video_type }],
    });
  }
  if (changed('share_status', 'share_type')) {
    member.is_allow_whiteboard_change = 0;
    const event = share_status ? 'user.share_started' : 'user.share_stoped';
    broadcastMemberEvent(server, room, event, { memlist: [{ memid, share_status, share_type }] });
    if (share_status) endShares(server, room, member);
  }
}

/** A member has started sharing, which ends other shares. Applications that don't stop by themselves may have been killed. */
function endShares(server: MeetingServer, room: Meeting, by: Member) {
  const end = () => {
    const places = sharesToEnd(room, by).map((member) => ({ room, member }));
    if (by.share_status && places.length) updateMembers(server, 'user.share_stoped', places, off.screen);
  };
  if (server.variants.has('endedShare')) return end();
  notify(server, room, sharesToEnd(room, by), 'require.stop_share');
  server.later(STOP_SHARE_TIMEOUT_MS, end);
}

/** The SFU's "leave" of somebody who goes on to the waiting room or another room of the meeting. */
const movesOn = [LeaveType.toWaitingRoom, LeaveType.betweenGroups];

/** What the SFU learns of the people in its rooms. */
export const sfuHost = (server: MeetingServer): SfuHost => ({
  joined(_, memid) {
    const presence = server.store.presence.get(memid);
    if (presence) presence.media = true;
    markArrived(server, memid);
  },
  mediaStatus(uuid, memid, status) {
    const room = server.store.meetings.get(uuid);
    const member = room?.members.get(memid);
    if (room && member) updateMedia(server, room, member, status);
  },
  mayPublish(uuid, memid, source) {
    const room = server.store.meetings.get(uuid);
    const member = room?.members.get(memid);
    return !!room && !!member && mayPublish(server.store, { room, member }, source);
  },
  isToBeSilent: (_, memid) => server.store.presence.get(memid)?.isToBeSilent === true,
  saysSilent(_, memid) {
    delete server.store.presence.get(memid)?.isToBeSilent;
  },
  left(uuid, memid, status) {
    // It may be in another room by now, or at the door.
    const place = findPlace(server.store, memid);
    if (place?.room.uuid !== uuid || place.member.mem_type === MemType.waiting) return;
    const presence = server.store.presence.get(memid);
    if (presence) presence.media = false;
    if (!movesOn.includes(status)) remove(server, memid);
    else if (status === LeaveType.betweenGroups && server.variants.has('leftMembership'))
      suspend(server, place);
  },
});
