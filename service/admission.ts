import { isNear, needsHost } from '../src/api/records/entry';
import { JoinType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { ResultCode } from '../src/api/resultCodes';
import { enter, makeHost, moveTo, open, remove, setRole } from './attendance';
import { assignToSmallestGroup } from './groups';
import { awaitArrival } from './presence';
import { Refusal } from './Refusal';
import { entryReply, meetingRecord } from './records';
import { mayEnterRoom } from './rights';
import { everybodyIn, hostOf, mainOf, newMember, now, type Place, whereIs } from './rooms';
import type { Call } from './router';
import { signToken } from './tokens';
import type { Meeting, Member } from './World';

const machineOf = ({ header, claims }: Call<unknown>) => header('machineid') || claims.session;

/** Where the same person on the same device is already: it lost its connection, or left without a word. */
function formerSelf(call: Call<unknown>): Place | undefined {
  const { world } = call.site;
  for (const [memid, { machine }] of world.presence) {
    const place = machine === machineOf(call) ? whereIs(world, memid) : undefined;
    if (place?.member.userid === String(call.user.id)) return place;
  }
  return undefined;
}

/** The former self, if it is in one of this meeting's rooms. */
function stillIn(call: Call<unknown>, meeting: Meeting): Member | undefined {
  const former = formerSelf(call);
  return former && mainOf(call.site.world, former.room) === meeting ? former.member : undefined;
}

/** Refuses those who may not enter a meeting from outside. */
export function checkEntry(call: Call<unknown>, meeting: Meeting, password: string) {
  const { site, user } = call;
  const { world } = site;
  const isRunning = world.meetings.has(meeting.uuid);
  if (meeting.banned.has(String(user.id)))
    throw new Refusal(ResultCode.removed, '您已被移出会议，无法再次加入');
  if (meeting.creator === String(user.id)) return;
  if (meeting.password && !password) throw new Refusal(ResultCode.passwordNeeded, '请输入会议密码');
  if (meeting.password && meeting.password !== password)
    throw new Refusal(ResultCode.wrongPassword, '会议密码错误');
  if (stillIn(call, meeting)) return;
  if (meeting.settings.is_lock) throw new Refusal(ResultCode.locked, '会议已锁定，无法加入');
  if (everybodyIn(world, meeting).length >= meeting.capacity)
    throw new Refusal(ResultCode.full, '会议人数已满');
  const mustWait = needsHost(meeting.settings)
    ? !hostOf(world, meeting)
    : !isRunning && !isNear(meeting.start_time * 1000);
  if (mustWait)
    throw new Refusal(ResultCode.hostIsAway, '主持人未加入会议', [{ conf: meetingRecord(site, meeting) }]);
}

function reply({ site, user, claims }: Call<unknown>, room: Meeting, member: Member, joinType: JoinType) {
  const token = signToken({ user: user.id, session: claims.session, memid: member.memid });
  return { data: [{ ...entryReply(site, room, member, joinType), token }] };
}

/** Lets somebody in who comes from outside: into the meeting, or first into its waiting room. */
export function admit(call: Call<unknown>, meeting: Meeting, username: string) {
  const { site, user, claims } = call;
  const former = formerSelf(call);
  const returns = stillIn(call, meeting);

  const isNew = !site.world.meetings.has(meeting.uuid);
  if (isNew) open(site, Object.assign(meeting, { start_time: now() }));
  const mustWait = meeting.settings.is_enable_waiting_room && meeting.creator !== String(user.id);
  const member = newMember(user, username || user.username, {
    mem_type: returns?.mem_type ?? (mustWait ? MemType.waiting : MemType.meeting),
    group_uuid: returns?.group_uuid ?? '',
  });
  const { muted, isToBeSilent } = (returns && site.world.presence.get(returns.memid)) ?? {};
  const presence = {
    session: claims.session,
    machine: machineOf(call),
    media: false,
    arrived: false,
    muted,
    isToBeSilent,
  };
  enter(site, meeting, member, presence);
  if (returns?.role === Role.host) makeHost(site, meeting, member);
  if (returns?.role === Role.coHost) setRole(site, meeting, { member, role: Role.coHost });
  if (former) remove(site, former.member.memid);
  awaitArrival(site, member);
  const isAssigned = meeting.settings.is_allow_group_auto_join && !member.group_uuid;
  if (isAssigned) assignToSmallestGroup(site, meeting, member);
  return reply(call, meeting, member, isNew ? JoinType.create : JoinType.join);
}

/** Lets a member go on into a group, or back to the main room, as the same member. */
export function moveOn(call: Call<unknown>, { room, member }: Place, target: Meeting) {
  const { site } = call;
  const presence = site.world.presence.get(member.memid);
  const returns = presence?.isOut && room === target;
  if (!returns && !mayEnterRoom(mainOf(site.world, target), target, member))
    throw new Refusal(ResultCode.otherGroup, '您不能加入该讨论组');
  delete presence?.isOut;
  if (returns || room !== target) moveTo(site, { room, member }, target);
  awaitArrival(site, member);
  return reply(call, target, member, JoinType.join);
}
