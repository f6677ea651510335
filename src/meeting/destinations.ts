import { isTemporary } from '../api/failures';
import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { ok } from '../core/result';
import { session } from '../core/session';
import type { Entry, Meeting } from './Meeting';
import { isOut } from './whereabouts';

type Reply = Outcome<CreateMeetSucModel>;

/** A room of the meeting, and how the person comes in. */
export interface Destination {
  entry: Entry;
  /** What is no longer `wanted` should not be done: late, it would lead away from where they are by then. */
  ask(wanted: AbortSignal): Promise<Reply> | Reply;
}

/** As the same member. */
export function otherRoom({ selfMember }: Meeting, uuid: string, entry: Entry): Destination {
  const { memid, username } = selfMember;
  return { entry, ask: (wanted) => httpJoinMeetingGroupDiscussion({ uuid, memid, username }, wanted) };
}

/** Whom the service refuses as the member who they were may come in `otherwise`, unless they are out. */
async function orElse(
  asked: Promise<Reply> | Reply,
  otherwise: () => Promise<Reply> | Reply,
): Promise<Reply> {
  const reply = await asked;
  return reply.ok || isOut(reply.error) || isTemporary(reply.error) ? reply : otherwise();
}

/**
 * Asks anew to be let in as with this reply: whoever has left a room for a moment may be no member any more. The service
 * may refuse whom it has there all the while.
 */
function joinAgain(reply: CreateMeetSucModel, wanted: AbortSignal): Promise<Reply> {
  const { conf, mem } = reply;
  const who = { uuid: conf?.uuid, memid: mem?.memid, username: mem?.username };
  return orElse(httpJoinMeetingGroupDiscussion(who, wanted), () => ok(reply));
}

/** Sends the first request with `first`, and all others with `next`. */
function inTurn(first: Destination['ask'], next: Destination['ask']): Destination['ask'] {
  let ask = first;
  return (wanted) => {
    const asked = ask(wanted);
    ask = next;
    return asked;
  };
}

/** A room that the service has let the user join already. Further attempts request it again. */
export const letIn = (reply: CreateMeetSucModel, entry: Entry): Destination => ({
  entry,
  ask: inTurn(
    () => ok(reply),
    (wanted) => joinAgain(reply, wanted),
  ),
});

/**
 * The room in which the user is. If the response to the first attempt got lost, the user may have become a new member of
 * the main meeting, so the next attempts don't name the previous one.
 */
export function sameRoom(meeting: Meeting, entry: Entry): Destination {
  const ask = (wanted: AbortSignal) => joinAgain(meeting.replyAt(JoinType.join), wanted);
  const next = meeting.groups.isMainMeeting.value ? mainMeeting(meeting, entry).ask : ask;
  return keepingDevices({ entry, ask: inTurn(ask, next) });
}

/** Back to where the person is now, with what is on there; out of a group that is the main meeting at last. */
export function waysBack(meeting: Meeting): Destination[] {
  const { uuid, groups, devicesNow } = meeting;
  const rooms = [mainMeeting(meeting, { ...devicesNow, goal: { to: 'mainMeeting' } })];
  if (!groups.isMainMeeting.value) {
    const groupName = groups.getGroupInfo(uuid)?.name ?? '';
    rooms.unshift(otherRoom(meeting, uuid, { ...devicesNow, goal: { to: 'group', groupName } }));
  }
  return rooms.map(keepingDevices);
}

/** While they are on the way the service may forget them: then they join anew. */
function mainMeeting(meeting: Meeting, entry: Entry): Destination {
  const { mainUuid: uuid = '', password } = meeting.groups;
  const { username } = meeting.selfMember;
  const sameMember = otherRoom(meeting, uuid, entry);
  const joinAnew = (wanted: AbortSignal) => {
    session.meetingToken = '';
    return httpJoinBeHostMeeting({ uuid, password, username }, wanted);
  };
  return { entry, ask: (wanted) => orElse(sameMember.ask(wanted), () => joinAnew(wanted)) };
}

/** Whoever had a device on was allowed to. */
const keepingDevices = ({ entry, ask }: Destination): Destination => ({
  entry,
  async ask(wanted) {
    const reply = await ask(wanted);
    if (!reply.ok) return reply;
    return ok({
      ...reply.value,
      join_param: { ...reply.value.join_param, is_audio_off: 0, is_video_off: 0 },
    });
  },
});
