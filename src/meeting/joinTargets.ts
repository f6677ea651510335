import { isRetryable } from '../api/failures';
import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { ok } from '../core/result';
import { session } from '../core/session';
import type { JoinOptions, Meeting } from './Meeting';
import { endsMembership } from './membership';

type JoinReply = Outcome<CreateMeetSucModel>;

/** A room of the meeting, and how the person comes in. */
export interface JoinTarget {
  options: JoinOptions;
  /** What is no longer `wanted` should not be done: late, it would lead away from where they are by then. */
  join(abortSignal: AbortSignal): Promise<JoinReply> | JoinReply;
}

/** As the same member. */
export function otherRoom({ selfMember }: Meeting, uuid: string, options: JoinOptions): JoinTarget {
  const { memid, username } = selfMember;
  return {
    options,
    join: (abortSignal) => httpJoinMeetingGroupDiscussion({ uuid, memid, username }, abortSignal),
  };
}

/** Whom the service refuses as the member who they were may come in `otherwise`, unless they are out. */
async function withFallback(
  asked: Promise<JoinReply> | JoinReply,
  otherwise: () => Promise<JoinReply> | JoinReply,
): Promise<JoinReply> {
  const reply = await asked;
  return reply.ok || endsMembership(reply.error) || isRetryable(reply.error) ? reply : otherwise();
}

/**
 * Asks anew to be let in as with this reply: whoever has left a room for a moment may be no member any more. The service
 * may refuse whom it has there all the while.
 */
function rejoin(reply: CreateMeetSucModel, abortSignal: AbortSignal): Promise<JoinReply> {
  const { conf, mem } = reply;
  const who = { uuid: conf?.uuid, memid: mem?.memid, username: mem?.username };
  return withFallback(httpJoinMeetingGroupDiscussion(who, abortSignal), () => ok(reply));
}

/** Sends the first request with `first`, and all others with `next`. */
function firstThen(first: JoinTarget['join'], next: JoinTarget['join']): JoinTarget['join'] {
  let ask = first;
  return (abortSignal) => {
    const asked = ask(abortSignal);
    ask = next;
    return asked;
  };
}

/** A room that the service has let the user join already. Further attempts request it again. */
export const admittedRoom = (reply: CreateMeetSucModel, options: JoinOptions): JoinTarget => ({
  options,
  join: firstThen(
    () => ok(reply),
    (abortSignal) => rejoin(reply, abortSignal),
  ),
});

/**
 * The room in which the user is. If the response to the first attempt got lost, the user may have become a new member of
 * the main meeting, so the next attempts don't name the previous one.
 */
export function sameRoom(meeting: Meeting, options: JoinOptions): JoinTarget {
  const ask = (abortSignal: AbortSignal) => rejoin(meeting.joinReplyFor(JoinType.join), abortSignal);
  const next = meeting.groups.isMainMeeting.value ? mainMeeting(meeting, options).join : ask;
  return keepingDevices({ options, join: firstThen(ask, next) });
}

/** Back to where the person is now, with what is on there; out of a group that is the main meeting at last. */
export function fallbackRooms(meeting: Meeting): JoinTarget[] {
  const { uuid, groups, currentDevices } = meeting;
  const rooms = [mainMeeting(meeting, { ...currentDevices, goal: { to: 'mainMeeting' } })];
  if (!groups.isMainMeeting.value) {
    const groupName = groups.getGroupInfo(uuid)?.name ?? '';
    rooms.unshift(otherRoom(meeting, uuid, { ...currentDevices, goal: { to: 'group', groupName } }));
  }
  return rooms.map(keepingDevices);
}

/** While they are on the way the service may forget them: then they join anew. */
function mainMeeting(meeting: Meeting, options: JoinOptions): JoinTarget {
  const { mainUuid: uuid = '', password } = meeting.groups;
  const { username } = meeting.selfMember;
  const sameMember = otherRoom(meeting, uuid, options);
  const joinAsNewMember = (abortSignal: AbortSignal) => {
    session.meetingToken = '';
    return httpJoinBeHostMeeting({ uuid, password, username }, abortSignal);
  };
  return {
    options,
    join: (abortSignal) => withFallback(sameMember.join(abortSignal), () => joinAsNewMember(abortSignal)),
  };
}

/** Whoever had a device on was allowed to. */
const keepingDevices = ({ options, join }: JoinTarget): JoinTarget => ({
  options,
  async join(abortSignal) {
    const reply = await join(abortSignal);
    if (!reply.ok) return reply;
    return ok({
      ...reply.value,
      join_param: { ...reply.value.join_param, is_audio_off: 0, is_video_off: 0 },
    });
  },
});
