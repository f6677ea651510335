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

/** Where the person was let in already; the next tries ask anew. */
export function letIn(reply: CreateMeetSucModel, entry: Entry): Destination {
  let isFirst = true;
  return {
    entry,
    ask(wanted) {
      if (!isFirst) return joinAgain(reply, wanted);
      isFirst = false;
      return ok(reply);
    },
  };
}

/** Into the room in which they are. */
export const sameRoom = (meeting: Meeting, entry: Entry): Destination =>
  keepingDevices({ entry, ask: (wanted) => joinAgain(meeting.replyAt(JoinType.join), wanted) });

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
