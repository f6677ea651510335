import { JoinType } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { ResultCode } from '../src/api/resultCodes';
import { enter, makeHost, moveTo, open, remove, setRole } from './attendance';
import { awaitReturn, isBack, returnAfterLoss } from './presence';
import { Refusal } from './Refusal';
import { entryReply, meetingRecord } from './records';
import { assignToSmallestGroup, mayEnterRoom } from './requests/groups';
import { hostOf, mainOf, newMember, now, type Place, whereIs } from './rooms';
import type { Call } from './router';
import { signToken } from './tokens';
import type { Meeting, Member } from './World';

/** Seconds before its start from which on a planned meeting may be entered. */
const early = 1800;

/** Refuses those who may not enter a meeting from outside. */
export function checkEntry({ site, user }: Call<unknown>, meeting: Meeting, password: string) {
  const { world } = site;
  const isRunning = world.meetings.has(meeting.uuid);
  if (meeting.banned.has(String(user.id)))
    throw new Refusal(ResultCode.removed, '您已被移出会议，无法再次加入');
  if (meeting.password && !password) throw new Refusal(ResultCode.passwordNeeded, '请输入会议密码');
  if (meeting.password && meeting.password !== password)
    throw new Refusal(ResultCode.wrongPassword, '会议密码错误');
  if (meeting.creator === String(user.id)) return;
  if (meeting.settings.is_lock) throw new Refusal(ResultCode.locked, '会议已锁定，无法加入');
  if (meeting.members.size >= meeting.capacity) throw new Refusal(ResultCode.full, '会议人数已满');
  const mustWait = meeting.settings.is_allow_join_before_host
    ? !isRunning && meeting.start_time - now() > early
    : !hostOf(world, meeting);
  if (mustWait)
    throw new Refusal(ResultCode.hostIsAway, '主持人未加入会议', [{ conf: meetingRecord(site, meeting) }]);
}

function reply({ site, user, claims }: Call<unknown>, room: Meeting, member: Member, joinType: JoinType) {
  const token = signToken({ user: user.id, session: claims.session, memid: member.memid });
  return { data: [{ ...entryReply(site, room, member, joinType), token }] };
}

/** Where the same person on the same device is already: it lost its connection, or left without a word. */
function formerSelf({ site: { world }, user }: Call<unknown>, machine: string): Place | undefined {
  for (const [memid, presence] of world.presence) {
    const place = presence.machine === machine ? whereIs(world, memid) : undefined;
    if (place?.member.userid === String(user.id)) return place;
  }
  return undefined;
}

/** Lets somebody in who comes from outside: into the meeting, or first into its waiting room. */
export function admit(call: Call<unknown>, meeting: Meeting, username: string) {
  const { site, user, claims } = call;
  const machine = call.header('machineid') || claims.session;
  const former = formerSelf(call, machine);
  const returns = former?.room.uuid === meeting.uuid ? former.member : undefined;

  const isNew = !site.world.meetings.has(meeting.uuid);
  if (isNew) open(site, Object.assign(meeting, { start_time: now() }));
  const mustWait = meeting.settings.is_enable_waiting_room && meeting.creator !== String(user.id);
  const mem_type = returns?.mem_type ?? (mustWait ? MemType.waiting : MemType.meeting);
  const member = newMember(user, username || user.username, { mem_type });
  enter(site, meeting, member, { session: claims.session, machine, media: false });
  if (returns?.role === Role.host) makeHost(site, meeting, member);
  if (returns?.role === Role.coHost) setRole(site, meeting, { member, role: Role.coHost });
  if (former) remove(site, former.member.memid);
  if (!site.push.isConnected(claims.session)) awaitReturn(site, member.memid, returnAfterLoss);
  if (meeting.settings.is_allow_group_auto_join) assignToSmallestGroup(site, meeting, member);
  return reply(call, meeting, member, isNew ? JoinType.create : JoinType.join);
}

/** Lets a member go on into a group, or back to the main room, as the same member. */
export function moveOn(call: Call<unknown>, { room, member }: Place, target: Meeting) {
  const { site } = call;
  if (!mayEnterRoom(mainOf(site.world, target), target, member))
    throw new Refusal(ResultCode.otherGroup, '您不能加入该讨论组');
  if (room !== target) moveTo(site, { room, member }, target);
  isBack(site, member.memid);
  return reply(call, target, member, JoinType.join);
}
