import * as v from 'valibot';
import { GroupState, MeetChatSetType, type Settings, SharePrivilege } from '../src/api/records/meeting';
import { MemType, Role } from '../src/api/records/member';
import { ResultCode } from '../src/api/resultCodes';
import { ShareType } from '../src/media/protocol';
import type { ProducerSource } from '../src/sfu/Producer';
import type { InputOf } from './input';
import { Refusal } from './Refusal';
import { allMembers, mainMeetingOf, ownersOf, type Place, requireMeeting, roomsOf } from './rooms';
import { type ApiRequest, type Handler, type Reply, type Route, route } from './router';
import type { Meeting, Member, Store, User } from './Store';
import { MAX_MESSAGE_LENGTH, MAX_POINTS } from './whiteboard/limits';

/** The ranks of members, in ascending order of their rights. */
export enum Rank {
  waiting,
  attendee,
  coHost,
  host,
}

const refusals = {
  [Rank.waiting]: '您不在该会议中',
  [Rank.attendee]: '请等待主持人准入',
  [Rank.coHost]: '只有主持人和主讲人可以操作',
  [Rank.host]: '只有主持人可以操作',
};

const denied = (message: string) => new Refusal(ResultCode.denied, message);

function rankOf({ mem_type, role }: Member): Rank {
  if (mem_type === MemType.waiting) return Rank.waiting;
  if (role === Role.host) return Rank.host;
  return role === Role.coHost ? Rank.coHost : Rank.attendee;
}

/** Returns the member of this meeting, or of one of its groups, to whom the token of the request belongs. */
export function memberOf(
  { server: { store }, claims }: ApiRequest<unknown>,
  meeting: Meeting,
): Member | undefined {
  const everybody = allMembers(store, meeting);
  const found =
    everybody.find(({ memid }) => memid === claims.memid) ??
    everybody.find(({ memid }) => store.presence.get(memid)?.session === claims.session);
  return found && store.presence.get(found.memid)?.isSuspended ? undefined : found;
}

/** A request of a member. */
export interface MemberRequest<Input> extends ApiRequest<Input> {
  me: Member;
  /** The meeting or group whose `uuid` is in the path or the body. */
  meeting: Meeting;
}

/**
 * Defines a route for members of at least this rank. The token identifies the member, and the ids in the body have to
 * match.
 */
export function memberRoute<Fields extends v.ObjectEntries>(
  pattern: string,
  rank: Rank,
  fields: Fields,
  run: Handler<MemberRequest<InputOf<Fields>>, Reply>,
): Route {
  const id = v.optional(v.string());
  return route(pattern, { operator: id, memid: id, sender: id, ...fields }, (request) => {
    const { uuid, operator, memid, sender } = request.input as Record<string, string | undefined>;
    const meeting = requireMeeting(request.server.store, request.params.uuid ?? uuid);
    const me = memberOf(request, meeting);
    const isGroup = mainMeetingOf(request.server.store, meeting) !== meeting;
    if (!me || (isGroup && !meeting.members.has(me.memid))) throw denied(refusals[Rank.waiting]);
    const claimed = [operator, memid, sender].filter((one) => one !== undefined);
    if (!claimed.length && !pattern.startsWith('GET'))
      throw new Refusal(ResultCode.badParameters, '参数不正确：operator');
    if (claimed.some((one) => one !== me.memid)) throw denied('无权以他人身份操作');
    if (rankOf(me) < rank) throw denied(refusals[rank]);
    return run({ ...request, input: request.input as never, me, meeting }) as Reply;
  });
}

export const memberRef = v.object({ memid: v.string() });
export const memberRefs = v.pipe(v.array(memberRef), v.minLength(1));

/** Returns the members with these ids and their rooms. Throws if one isn't in the meeting. */
export function placesOf(
  { server: { store }, meeting }: MemberRequest<unknown>,
  wanted: { memid: string }[],
): Place[] {
  const rooms = roomsOf(store, meeting);
  return wanted.map(({ memid }) => {
    const room = rooms.find(({ members }) => members.has(memid));
    const member = room?.members.get(memid);
    if (!room || !member) throw new Refusal(ResultCode.noSuchMember, '该成员不在会议中');
    return { room, member };
  });
}

/**
 * Does the same as `placesOf`, and throws if the sender may not manage one of the members. Co-hosts manage only
 * attendees.
 */
export function requireManageable(request: MemberRequest<unknown>, wanted: { memid: string }[]): Place[] {
  const places = placesOf(request, wanted);
  const others = places.filter(({ member }) => member !== request.me);
  if (rankOf(request.me) < Rank.host && others.some(({ member }) => rankOf(member) >= Rank.coHost)) {
    throw denied('无权操作主持人或主讲人');
  }
  return places;
}

/** Throws if one of the members is in the waiting room. */
export function requireAdmitted(places: Place[]): Place[] {
  if (places.some(({ member }) => rankOf(member) < Rank.attendee)) throw denied('该成员还在等待室');
  return places;
}

/** Throws if the meeting number belongs to another user. An empty number stands for a new one. */
export function requireOwnNumber(store: Store, { id }: User, confid: string) {
  if (confid && !ownersOf(store, confid).includes(String(id))) {
    throw new Refusal(ResultCode.denied, '不能使用他人的会议号');
  }
}

/** Whether the host's settings allow members to move themselves to this room. */
export function mayMoveMyself(main: Meeting, to: string): boolean {
  const { is_allow_group_select, is_allow_group_return } = main.settings;
  if (to === main.uuid) return !!is_allow_group_return || main.group.state !== GroupState.running;
  return !!is_allow_group_select;
}

/** Whether a member may join this room of the meeting now. */
export function mayEnterRoom(main: Meeting, room: Meeting, member: Member): boolean {
  const areGroupsRunning = main.group.state === GroupState.running;
  const isWaiting = rankOf(member) === Rank.waiting;
  if (room !== main) return areGroupsRunning && !isWaiting && member.group_uuid === room.uuid;
  return (
    !areGroupsRunning ||
    member.role === Role.host ||
    !member.group_uuid ||
    !!main.settings.is_allow_group_return
  );
}

/**
 * Returns why a member may not send this chat message, or `undefined` if they may. Members in the waiting room chat
 * only with the host. `receiver` is `undefined` if the message is for all, or if the receiver has left.
 */
export function chatRefusal(
  { chat_priviledge_type }: Settings,
  me: Member,
  { msg_to_type, receiver }: { msg_to_type: MemType; receiver?: Member },
): string | undefined {
  const rank = rankOf(me);
  if (rank === Rank.waiting) return msg_to_type === MemType.waiting ? undefined : '请等待主持人准入';
  if (msg_to_type === MemType.waiting) return rank === Rank.host ? undefined : '只有主持人可以与等待室聊天';
  if (rank >= Rank.coHost) return undefined;
  switch (chat_priviledge_type) {
    case MeetChatSetType.allPrivateChat:
      return undefined;
    case MeetChatSetType.none:
      return '聊天功能已被禁用';
    case MeetChatSetType.hostOrSpeaker:
      return receiver && rankOf(receiver) >= Rank.coHost ? undefined : '当前仅允许对主持人和主讲人聊天';
    default:
      return receiver && '当前不允许私人聊天';
  }
}

const sharesPictures = ({ share_status, share_type }: Member) =>
  share_status === 1 && share_type === ShareType.images;

const Shape = v.object({ points: v.optional(v.pipe(v.array(v.unknown()), v.maxLength(MAX_POINTS))) });

/** The parts of a drawing that the service checks: its author, the authors of changed drawings, and its size. */
const Drawing = v.pipe(
  v.string(),
  v.maxLength(MAX_MESSAGE_LENGTH),
  v.parseJson(),
  v.object({
    object: v.optional(v.union([v.array(Shape), Shape])),
    operation: v.string(),
    memid: v.string(),
    memidList: v.optional(v.array(v.nullable(v.string())), []),
  }),
);

/**
 * Whether a member may send a drawing to `target`. Viewers may draw on a shared image if its sharer allows it, and the
 * sharer may send changes back to the authors.
 */
export function mayDraw(me: Member, target: Member, drawing: string): boolean {
  const { success, output } = v.safeParse(Drawing, drawing);
  if (!success) return false;
  const { operation, memid, memidList } = output;
  const isAnswer = operation !== 'added' && [memid, ...memidList].includes(target.memid);
  const isOwn = memid === me.memid && target.is_allow_whiteboard_change === 1;
  return (sharesPictures(me) && isAnswer) || (sharesPictures(target) && isOwn);
}

/**
 * Whether a member may send audio, video or a share. A muted member may unmute if the settings allow it, or if the host
 * has asked.
 */
export function mayPublish(store: Store, { room, member }: Place, source: ProducerSource): boolean {
  const rank = rankOf(member);
  if (rank === Rank.waiting) return false;
  if (source === 'screen') return !sharesToEnd(room, member).includes(member);
  const { is_mute_all, is_allow_unmute_self } = room.settings;
  const isMuted = store.presence.get(member.memid)?.muted ?? is_mute_all === 1;
  return source !== 'mic' || rank >= Rank.coHost || !isMuted || is_allow_unmute_self === 1;
}

/** Returns the members whose share has to end because `member` has started one. It may be the new share itself. */
export function sharesToEnd(room: Meeting, member: Member): Member[] {
  const privilege = room.settings.share_priviledge_type;
  const others = [...room.members.values()].filter((one) => one !== member && one.share_status);
  const isHost = rankOf(member) === Rank.host;
  if (privilege === SharePrivilege.onlyHost) return isHost ? [] : [member];
  if (privilege === SharePrivilege.hostTakesOver && others.length && !isHost) return [member];
  return privilege ? others : [];
}
