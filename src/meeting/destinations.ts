import { httpJoinBeHostMeeting, httpJoinMeetingGroupDiscussion } from '../api/meeting';
import type { Outcome } from '../api/operation';
import { type CreateMeetSucModel, JoinType } from '../api/records/meeting';
import { ok } from '../core/result';
import { session } from '../core/session';
import type { Entry, Meeting } from './Meeting';
import { askPlace } from './whereabouts';

/** A room of the meeting, and how the person comes in. */
export interface Destination {
  entry: Entry;
  /** What is no longer `wanted` should not be done: late, it would lead away from where they are by then. */
  ask(wanted: AbortSignal): Promise<Outcome<CreateMeetSucModel>> | Outcome<CreateMeetSucModel>;
}

/** Where the person was let in already. */
export const atHand = (reply: CreateMeetSucModel, entry: Entry): Destination => ({
  entry,
  ask: () => ok(reply),
});

/** As the same member. */
export function otherRoom({ selfMember }: Meeting, uuid: string, entry: Entry): Destination {
  const { memid, username } = selfMember;
  return { entry, ask: (wanted) => httpJoinMeetingGroupDiscussion({ uuid, memid, username }, wanted) };
}

/**
 * Back to where the person is now, with what is on there. While they are on the way the service may forget them: then
 * they join the main meeting anew.
 */
export function waysBack(meeting: Meeting): Destination[] {
  const { uuid, groups, devicesNow, selfMember } = meeting;
  const { mainUuid = '', password } = groups;
  const { username } = selfMember;
  const toMain = { to: 'mainMeeting' } as const;
  const toGroup = { to: 'group', groupName: groups.getGroupInfo(uuid)?.name ?? '' } as const;
  const joinAnew = () => {
    session.meetingToken = '';
    return httpJoinBeHostMeeting({ uuid: mainUuid, password, username });
  };
  const goal = groups.isMainMeeting.value ? toMain : toGroup;
  const again = otherRoom(meeting, uuid, { ...devicesNow, goal });
  /** The service may refuse to let in whom it has there all the while. */
  const ask = async (wanted: AbortSignal) => {
    const reply = await again.ask(wanted);
    if (reply.ok || (await askPlace(meeting)) !== 'inside') return reply;
    return ok(meeting.replyAt(JoinType.join));
  };
  const here = { ...again, ask };
  const anew = { entry: { ...devicesNow, goal: toMain }, ask: joinAnew };
  return [here, anew].map(({ entry, ask }) => ({
    entry,
    async ask(wanted) {
      const reply = await ask(wanted);
      return reply.ok ? ok(keepingDevices(reply.value)) : reply;
    },
  }));
}

/** Whoever had a device on was allowed to. */
export const keepingDevices = (reply: CreateMeetSucModel): CreateMeetSucModel => ({
  ...reply,
  join_param: { ...reply.join_param, is_audio_off: 0, is_video_off: 0 },
});
