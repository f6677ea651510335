import { MemType } from '../src/api/records/member';
import { LeaveType, offStatus } from '../src/media/protocol';
import { broadcastMemberEvent, notify } from './announce';
import { addToRoom, removeFromRoom, removeMember, suspendMember, updateMembers } from './attendance';
import { authenticate } from './identity';
import type { MeetingServer } from './MeetingServer';
import type { PushCallbacks } from './Push';
import { mayPublish, sharesToEnd } from './rights';
import { findPlace, mainMeetingOf, type Place } from './rooms';
import type { Meeting, Member, User } from './Store';
import type { MediaStatus, SfuCallbacks } from './sfu';

/** A member who has sent "leave" is removed after this time, unless they join another room. */
const LEAVE_TIMEOUT_MS = 5000;
/** A member whose connections are lost is removed after this time. */
const RECONNECT_TIMEOUT_MS = 120_000;
const STOP_SHARE_TIMEOUT_MS = 3000;

/** Removes the member after `ms`, unless they return before. */
function removeLater(server: MeetingServer, memid: string, ms: number) {
  const presence = server.store.presence.get(memid);
  if (!presence) return;
  presence.cancelRemoval?.();
  presence.cancelRemoval = server.later(ms, () => removeMember(server, memid));
}

/** Keeps a member who has returned. If their client isn't in the media room yet, it has to join it in time. */
function handleReturn(server: MeetingServer, memid: string) {
  const presence = server.store.presence.get(memid);
  if (!presence?.arrived) return removeLater(server, memid, RECONNECT_TIMEOUT_MS);
  presence.cancelRemoval?.();
  delete presence.cancelRemoval;
}

export function markArrived(server: MeetingServer, memid: string) {
  const presence = server.store.presence.get(memid);
  if (presence) presence.arrived = true;
  handleReturn(server, memid);
}

/**
 * Called after a member was added to a room, or has left its media room. Removes them if their client doesn't join the
 * media room in time. The waiting room has no media room.
 */
export function awaitArrival(server: MeetingServer, { memid, mem_type }: Member) {
  const presence = server.store.presence.get(memid);
  if (!presence?.session) return;
  if (presence.hasLeft) return removeLater(server, memid, LEAVE_TIMEOUT_MS);
  presence.arrived = mem_type === MemType.waiting;
  if (server.push.isConnected(presence.session)) handleReturn(server, memid);
  else removeLater(server, memid, RECONNECT_TIMEOUT_MS);
}

/** Moves a member into another room of its meeting. Their client has to join the media room there in time. */
export function moveMember(server: MeetingServer, { room, member }: Place, target: Meeting) {
  removeFromRoom(server, room, [member]);
  member.is_group = Number(target !== mainMeetingOf(server.store, target));
  addToRoom(server, target, [member]);
  awaitArrival(server, member);
}

export const sessionsOf = ({ store }: MeetingServer, { id }: User) =>
  [...store.presence].flatMap(([memid, { session }]) =>
    findPlace(store, memid)?.member.userid === String(id) ? [session] : [],
  );

/** Removes all members of a session that has ended, and closes its push connections. */
export function removeMembersOfSession(server: MeetingServer, session: string) {
  for (const memid of membersOf(server, session)) removeMember(server, memid);
  server.push.disconnect(session);
}

/** Returns the `memid`s of a session. */
const membersOf = (server: MeetingServer, session: string) =>
  [...server.store.presence].flatMap(([memid, presence]) => (presence.session === session ? [memid] : []));

/** Keeps the presence up to date with events of the push channel. */
export const pushCallbacks = (server: MeetingServer): PushCallbacks => ({
  identify: (token) => authenticate(server, token).claims,
  connected(session) {
    for (const memid of membersOf(server, session))
      if (!server.store.presence.get(memid)?.hasLeft) handleReturn(server, memid);
  },
  disconnected(session, closed) {
    for (const memid of membersOf(server, session)) {
      if (closed) removeMember(server, memid);
      else if (!server.store.presence.get(memid)?.media) removeLater(server, memid, RECONNECT_TIMEOUT_MS);
    }
  },
  notice(session, { touuid, tomemid, tomemtype, minfo }) {
    const presence = server.store.presence.get(tomemid);
    if (presence?.session !== session) return;
    presence.hasLeft = minfo === 'leave';
    if (minfo === 'join') {
      presence.reportedType = tomemtype;
      return handleReturn(server, tomemid);
    }
    const place = findPlace(server.store, tomemid);
    // a member who moves also sends "leave" for their previous room, which must not remove them
    const isThere = place?.room.uuid === touuid && place.member.mem_type === tomemtype;
    if (isThere && server.variants.has('finalLeave')) suspendMember(server, place);
    removeLater(server, tomemid, LEAVE_TIMEOUT_MS);
  },
});

/** Pushes the new state of a member's microphone, camera or share to all members. */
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

/**
 * Ends the other shares when a member starts one. Clients get some time to stop by themselves, but may have been
 * killed.
 */
function endShares(server: MeetingServer, room: Meeting, by: Member) {
  const ended = sharesToEnd(room, by);
  const end = () => {
    // a member may have started another share since then, which goes on
    const stillOn = sharesToEnd(room, by).filter((member) => ended.includes(member));
    const places = stillOn.map((member) => ({ room, member }));
    if (by.share_status && places.length)
      updateMembers(server, 'user.share_stoped', places, offStatus.screen);
  };
  if (server.variants.has('endedShare')) return end();
  notify(server, room, ended, 'require.stop_share');
  server.later(STOP_SHARE_TIMEOUT_MS, end);
}

/** The reasons to leave the media room with which a member stays in the meeting. */
const LEAVES_WITHIN_MEETING = [LeaveType.toWaitingRoom, LeaveType.betweenGroups];

/** Keeps the presence up to date with events of the SFU, and tells the SFU what members may send. */
export const sfuCallbacks = (server: MeetingServer): SfuCallbacks => ({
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
  isMutePending: (_, memid) => server.store.presence.get(memid)?.isMutePending === true,
  confirmMute(_, memid) {
    delete server.store.presence.get(memid)?.isMutePending;
  },
  left(uuid, memid, status) {
    // the member may have moved to another room already
    const place = findPlace(server.store, memid);
    if (place?.room.uuid !== uuid || place.member.mem_type === MemType.waiting) return;
    const presence = server.store.presence.get(memid);
    if (presence) presence.media = false;
    if (!LEAVES_WITHIN_MEETING.includes(status)) return removeMember(server, memid);
    if (status === LeaveType.betweenGroups && server.variants.has('finalMediaLeave'))
      suspendMember(server, place);
    awaitArrival(server, place.member);
  },
});
