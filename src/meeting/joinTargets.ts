import { isRetryable } from '../api/failures';
import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { anySignal } from '../core/abortSignals';
import { clock } from '../core/clock';
import { failed, ok, type Result } from '../core/result';
import { session } from '../core/session';
import { type JoinError, requestError } from './joinErrors';
import type { JoinOptions, Meeting } from './Meeting';
import { endsMembership, locateUser } from './membership';

type MaybePromise<T> = T | Promise<T>;
/**
 * Requests to join a room. The request is aborted with the attempt, because the user may be in another room by then.
 */
type JoinRequest = (abortSignal: AbortSignal) => MaybePromise<Outcome<CreateMeetSucModel>>;

/** A room of the meeting, and how to join it. */
export interface JoinTarget {
  options: JoinOptions;
  join(abortSignal: AbortSignal): MaybePromise<Result<CreateMeetSucModel, JoinError>>;
  /** The target is the room where the service lists the user. */
  isListed?: boolean;
}

const toJoinReply = (reply: Outcome<CreateMeetSucModel>) =>
  reply.ok ? reply : failed(requestError(reply.error));

const joinTarget = (options: JoinOptions, request: JoinRequest): JoinTarget => ({
  options,
  join(abortSignal) {
    const reply = request(abortSignal);
    return reply instanceof Promise ? reply.then(toJoinReply) : toJoinReply(reply);
  },
});

/** Sends the second request if the first one was rejected, unless the user was removed or the meeting is over. */
const withFallback =
  (first: JoinRequest, second: JoinRequest): JoinRequest =>
  async (abortSignal) => {
    const reply = await first(abortSignal);
    const isFinal = reply.ok || endsMembership(reply.error) || isRetryable(reply.error);
    return isFinal ? reply : second(abortSignal);
  };

/** Sends the first request once, and the second one for all retries. */
function firstThen(first: JoinRequest, next: JoinRequest): JoinRequest {
  let request = first;
  return (abortSignal) => {
    const reply = request(abortSignal);
    request = next;
    return reply;
  };
}

/** Joining again as the same member changes nothing, so a request without a response can soon be repeated. */
const RESPONSE_TIMEOUT_MS = 10_000;

/** Requests a room as an existing member. */
const requestAsMember =
  (member: Parameters<typeof httpJoinMeetingGroupDiscussion>[0]): JoinRequest =>
  async (abortSignal) => {
    const timeout = new AbortController();
    const cancelTimeout = clock.after(RESPONSE_TIMEOUT_MS, () => timeout.abort());
    const reply = await httpJoinMeetingGroupDiscussion(member, anySignal(abortSignal, timeout.signal));
    cancelTimeout();
    return reply;
  };

const requestRoom = ({ selfMember: { memid, username } }: Meeting, uuid: string) =>
  requestAsMember({ uuid, memid, username });

/**
 * Requests the main meeting as a new member. The request isn't aborted, because only the response tells which membership
 * to end if the user has left.
 */
export const requestAsNewMember =
  ({ groups: { mainUuid: uuid = '', password }, selfMember: { username } }: Meeting) =>
  () => {
    session.meetingToken = '';
    return httpJoinBeHostMeeting({ uuid, password, username });
  };

/** Requests the main meeting as the same member, or if the service has forgotten them, as a new one. */
const requestMainMeeting = (meeting: Meeting) =>
  withFallback(requestRoom(meeting, meeting.groups.mainUuid ?? ''), requestAsNewMember(meeting));

/**
 * Requests a room that has admitted the user before. The service may have ended the membership when they left the room
 * for a moment. If it rejects the request because they are still a member, the earlier reply is used again.
 */
function requestAgain(reply: CreateMeetSucModel): JoinRequest {
  const { conf, mem } = reply;
  const member = { uuid: conf?.uuid, memid: mem?.memid, username: mem?.username };
  return withFallback(requestAsMember(member), () => ok(reply));
}

/** Turns the devices on that were on before, also if the meeting mutes new members. */
const keepingDevices =
  (request: JoinRequest): JoinRequest =>
  async (abortSignal) => {
    const reply = await request(abortSignal);
    if (!reply.ok) return reply;
    return ok({
      ...reply.value,
      join_param: { ...reply.value.join_param, is_audio_off: 0, is_video_off: 0 },
    });
  };

/** Another room of the meeting, as the same member. */
export const otherRoom = (meeting: Meeting, uuid: string, options: JoinOptions) =>
  joinTarget(options, requestRoom(meeting, uuid));

/** A room that the service has let the user join already. Further attempts request it again. */
export const admittedRoom = (reply: CreateMeetSucModel, options: JoinOptions) =>
  joinTarget(
    options,
    firstThen(() => ok(reply), requestAgain(reply)),
  );

/**
 * Joins the current room again as the same member. In the main meeting, retries may also join as a new member, because
 * the service may have ended the old membership if the response to the first attempt got lost.
 */
export function sameRoom(meeting: Meeting, options: JoinOptions): JoinTarget {
  const again = requestAgain(meeting.joinReplyFor(JoinType.join));
  const next = meeting.groups.isMainMeeting.value ? requestMainMeeting(meeting) : again;
  return joinTarget(options, keepingDevices(firstThen(again, next)));
}

/**
 * The rooms to which the user returns if a move fails, with the devices that are on now: their group, then the main
 * meeting.
 */
export function fallbackRooms(meeting: Meeting): JoinTarget[] {
  const { uuid, groups, currentDevices } = meeting;
  const goal = { to: 'mainMeeting' } as const;
  const main = joinTarget({ ...currentDevices, goal }, keepingDevices(requestMainMeeting(meeting)));
  if (groups.isMainMeeting.value) return [main];
  const groupName = groups.getGroupInfo(uuid)?.name ?? '';
  const options = { ...currentDevices, goal: { to: 'group', groupName } } as const;
  return [joinTarget(options, keepingDevices(requestRoom(meeting, uuid))), main];
}

/**
 * The room where the service lists the user, after all joins have failed. Each attempt asks for it again. If the
 * service lists the user in no room, the join fails with the earlier `joinError`.
 */
export const listedRoom = (
  currentRoom: () => Meeting,
  joinError: JoinError,
  options: JoinOptions,
): JoinTarget => ({
  options,
  isListed: true,
  async join(abortSignal) {
    const meeting = currentRoom();
    const place = await locateUser(meeting, 'rejected');
    switch (place) {
      case undefined:
      case 'missing':
        return failed({ ...joinError, cause: 'unlisted' });
      case 'over':
      case 'removed':
        return failed({ ...joinError, cause: place });
      case 'waiting':
        return ok(meeting.waitingRoomReply);
      case 'inside':
        return sameRoom(meeting, options).join(abortSignal);
      case 'mainMeeting':
        return joinTarget(options, requestMainMeeting(meeting)).join(abortSignal);
      case 'group': {
        const reply = await otherRoom(meeting, meeting.selfMember.group_uuid, options).join(abortSignal);
        // only this group is over, so the next attempt asks again where the user is
        const isGroupOver = !reply.ok && reply.error.cause === 'over';
        return isGroupOver ? failed({ ...reply.error, cause: 'missing' }) : reply;
      }
    }
  },
});
