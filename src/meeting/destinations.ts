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

/**
 * Asks anew to be let in as with this reply: whoever has left a room for a moment may be no member any more. The service
 * may refuse whom it has there all the while.
 */
export async function joinAgain(reply: CreateMeetSucModel, wanted: AbortSignal): Promise<Reply> {
  const { conf, mem } = reply;
  const who = { uuid: conf?.uuid, memid: mem?.memid, username: mem?.username };
  const again = await httpJoinMeetingGroupDiscussion(who, wanted);
  return again.ok || isOut(again.error) || isTemporary(again.error) ? again : ok(reply);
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

/**
 * Back to where the person is now, with what is on there. While they are on the way the service may forget them: then
 * they join the main meeting anew.
 */
export function waysBack(meeting: Meeting): Destination[] {
  const { uuid, groups, devicesNow, selfMember } = meeting;
  const { mainUuid = '', password } = groups;
  const toMain = { to: 'mainMeeting' } as const;
  const toGroup = { to: 'group', groupName: groups.getGroupInfo(uuid)?.name ?? '' } as const;
  const joinAnew = () => {
    session.meetingToken = '';
    return httpJoinBeHostMeeting({ uuid: mainUuid, password, username: selfMember.username });
  };
  const here = otherRoom(meeting, uuid, {
    ...devicesNow,
    goal: groups.isMainMeeting.value ? toMain : toGroup,
  });
  return [here, { entry: { ...devicesNow, goal: toMain }, ask: joinAnew }].map(keepingDevices);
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
