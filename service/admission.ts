import { isJoinTime, needsHost } from '../src/api/records/entry';
import { JoinType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { ResultCode } from '../src/api/resultCodes';
import { addMember, makeHost, removeMember, setRole, startMeeting } from './attendance';
import { assignToSmallestGroup } from './groups';
import { awaitArrival, moveMember } from './presence';
import { Refusal } from './Refusal';
import { entryReply, meetingRecord } from './records';
import { mayEnterRoom } from './rights';
import { allMembers, findPlace, hostOf, mainMeetingOf, newMember, nowInSeconds, type Place } from './rooms';
import type { ApiRequest } from './router';
import type { Meeting, Member } from './Store';
import { signToken } from './tokens';

const machineOf = ({ header, claims }: ApiRequest<unknown>) => header('machineid') || claims.session;

/** Returns the member that this device has already joined as, and their room. Example: its browser has crashed. */
function previousPlace(request: ApiRequest<unknown>): Place | undefined {
  const { store } = request.server;
  for (const [memid, { machine }] of store.presence) {
    const place = machine === machineOf(request) ? findPlace(store, memid) : undefined;
    if (place?.member.userid === String(request.user.id)) return place;
  }
  return undefined;
}

/** Returns the member that this user already is in a room of this meeting. */
function previousMember(request: ApiRequest<unknown>, meeting: Meeting): Member | undefined {
  const former = previousPlace(request);
  return former && mainMeetingOf(request.server.store, former.room) === meeting ? former.member : undefined;
}

/** Throws if the user may not join this meeting. */
export function checkEntry(request: ApiRequest<unknown>, meeting: Meeting, password: string) {
  const { server, user } = request;
  const { store } = server;
  const isRunning = store.meetings.has(meeting.uuid);
  if (meeting.banned.has(String(user.id)))
    throw new Refusal(ResultCode.removed, '您已被移出会议，无法再次加入');
  if (meeting.creator === String(user.id)) return;
  if (meeting.password && !password) throw new Refusal(ResultCode.passwordNeeded, '请输入会议密码');
  if (meeting.password && meeting.password !== password)
    throw new Refusal(ResultCode.wrongPassword, '会议密码错误');
  if (previousMember(request, meeting)) return;
  if (meeting.settings.is_lock) throw new Refusal(ResultCode.locked, '会议已锁定，无法加入');
  if (allMembers(store, meeting).length >= meeting.capacity)
    throw new Refusal(ResultCode.full, '会议人数已满');
  const mustWait = needsHost(meeting.settings)
    ? !hostOf(store, meeting)
    : !isRunning && !isJoinTime(meeting.start_time * 1000);
  if (!mustWait) return;
  const { start_time, ...conf } = meetingRecord(server, meeting);
  const hasStartTime = !server.variants.has('noStartTime');
  throw new Refusal(ResultCode.hostIsAway, '主持人未加入会议', [
    { conf: { ...conf, ...(hasStartTime && { start_time }) } },
  ]);
}

function joinReply(
  { server, user, claims }: ApiRequest<unknown>,
  room: Meeting,
  member: Member,
  joinType: JoinType,
) {
  const token = signToken({ user: user.id, session: claims.session, memid: member.memid });
  return { data: [{ ...entryReply(server, room, member, joinType), token }] };
}

/** Adds a new member to the meeting, or to its waiting room. */
export function admit(request: ApiRequest<unknown>, meeting: Meeting, username: string) {
  const { server, user, claims } = request;
  const former = previousPlace(request);
  const previous = previousMember(request, meeting);

  const isNew = !server.store.meetings.has(meeting.uuid);
  if (isNew) startMeeting(server, Object.assign(meeting, { start_time: nowInSeconds() }));
  const mustWait = meeting.settings.is_enable_waiting_room && meeting.creator !== String(user.id);
  const member = newMember(user, username || user.username, {
    mem_type: previous?.mem_type ?? (mustWait ? MemType.waiting : MemType.meeting),
    group_uuid: previous?.group_uuid ?? '',
  });
  const { muted, isMutePending } = (previous && server.store.presence.get(previous.memid)) ?? {};
  const presence = {
    session: claims.session,
    machine: machineOf(request),
    media: false,
    arrived: false,
    muted,
    isMutePending,
  };
  addMember(server, meeting, member, presence);
  if (previous?.role === Role.host) makeHost(server, meeting, member);
  if (previous?.role === Role.coHost) setRole(server, meeting, { member, role: Role.coHost });
  if (former) removeMember(server, former.member.memid);
  awaitArrival(server, member);
  const isAssigned = meeting.settings.is_allow_group_auto_join && !member.group_uuid;
  if (isAssigned) assignToSmallestGroup(server, meeting, member);
  return joinReply(request, meeting, member, isNew ? JoinType.create : JoinType.join);
}

/** Moves a member into a group or back to the main meeting. They keep their `memid`. */
export function admitToRoom(request: ApiRequest<unknown>, { room, member }: Place, target: Meeting) {
  const { server } = request;
  const presence = server.store.presence.get(member.memid);
  const isReturning = presence?.isSuspended && room === target;
  if (!isReturning && !mayEnterRoom(mainMeetingOf(server.store, target), target, member))
    throw new Refusal(ResultCode.otherGroup, '您不能加入该讨论组');
  delete presence?.isSuspended;
  if (isReturning || room !== target) moveMember(server, { room, member }, target);
  else awaitArrival(server, member);
  return joinReply(request, target, member, JoinType.join);
}
