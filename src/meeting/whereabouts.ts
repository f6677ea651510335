import type { HttpErrorModel } from '../api/failures';
import { httpGetAllMemberData } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { isResult, ResultCode } from '../api/resultCodes';
import { clock } from '../core/clock';
import type { Meeting } from './Meeting';

/*
 * The one place that decides whether somebody stays in a meeting. Requests, pushes and the SFU only give reason to ask
 * where the service has them.
 */

/** Whoever is missed may just have been on the way: they are looked for once more. */
const PAUSE = 3000;

/** The SFU may be quicker than the push channel to say that a meeting is over, or that somebody was removed. */
const LAST_WORD = 3000;
/** Whom it sends out a second time within this has come in at another device. */
const STEADY = 60_000;

const SENT_OUT = '您已在别处入会或被移出会议';

/** Where the service has the person at this device. */
export type Place = 'inside' | 'waiting' | 'missing' | 'removed' | 'over';

/** What a refusal says of that; most say nothing. */
export function placeIn(error: HttpErrorModel): Place | undefined {
  if (isResult(error, ResultCode.noSuchMeeting)) return 'over';
  if (isResult(error, ResultCode.removed)) return 'removed';
  return isResult(error, ResultCode.denied) ? 'missing' : undefined;
}

/** Asks the service. Nobody is taken for gone whom it has never named. */
export async function placeOf({ members, uuid }: Meeting, where = uuid): Promise<Place | undefined> {
  const list = await httpGetAllMemberData(where);
  if (list.ok) return members.findSelf(list.value.memlist ?? []);
  const place = placeIn(list.error);
  return place === 'missing' && !members.selfPlace ? undefined : place;
}

/** The same for all rooms of the meeting. */
type Found = Place | 'mainMeeting' | 'group';

/**
 * Whoever is gone from a group may be in the main meeting, or at its door, and the other way round. A group may also end
 * before the meeting does.
 */
async function look(meeting: Meeting, known?: Place): Promise<Found | undefined> {
  const { isMainMeeting, mainUuid, getSelfGroupInfo } = meeting.groups;
  const place = known ?? (await placeOf(meeting));
  if (place === 'inside') return place;
  if (isMainMeeting.value) {
    const group = getSelfGroupInfo.value?.uuid;
    if (!group || place !== 'missing') return place;
    const there = await placeOf(meeting, group);
    return there === 'inside' ? 'group' : there && place;
  }
  const main = await placeOf(meeting, mainUuid);
  if (main === 'waiting' || !place) return main === 'waiting' ? main : undefined;
  const mayReturn = main === 'inside' || (place === 'over' && (!main || main === 'missing'));
  return mayReturn ? 'mainMeeting' : main;
}

/** Looks where the person is, and goes on as `stays` does. */
export const isStillHere = async (meeting: Meeting, before?: Found | 'closed') =>
  stays(meeting, await look(meeting), before);

/** The service says that this room is over. */
export const roomEnded = async (meeting: Meeting) => stays(meeting, await look(meeting, 'over'), 'closed');

/**
 * Answers whether the person stays in this room. If not, they are on the way to where the service has them. That they
 * are missed here holds if it was found `before`, or the SFU has closed the media room on a line that held.
 */
export async function stays(meeting: Meeting, place?: Found, before?: Found | 'closed'): Promise<boolean> {
  const { isAtTheDoor, isComing, signal } = meeting;
  if (meeting.hasLeft) return false;
  if (!place || place === meeting.place) return true;
  const isMissed = place === 'missing' || place === 'mainMeeting' || place === 'group';
  // whoever can't come in goes back to where they were
  if (isMissed && isComing) return true;
  if (isMissed && before !== place && before !== 'closed') {
    meeting.inbox.letThrough();
    return (await clock.sleep(PAUSE, signal)) && isStillHere(meeting, place);
  }
  switch (place) {
    case 'inside':
      meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
      break;
    case 'mainMeeting':
      void meeting.backMainMeeting();
      break;
    case 'group':
      void meeting.joinMeetingGroupDiscussion(meeting.groups.getSelfGroupInfo.value!);
      break;
    case 'waiting':
      meeting.goToTheDoor();
      break;
    case 'removed':
      meeting.hostKickOutMeeting();
      break;
    case 'over':
      meeting.ended();
      break;
    case 'missing':
      if (isAtTheDoor) meeting.leaveMeeting('您已不在等待室中');
      else if (before === 'closed') meeting.leaveMeeting(SENT_OUT);
      else meeting.lost();
  }
  return false;
}

/** The SFU has closed the media room on a line that held, `ms` after it did so before. Answers whether to come anew. */
export async function outlivesRoom(meeting: Meeting, ms: number): Promise<boolean> {
  if (!(await clock.sleep(LAST_WORD, meeting.signal))) return false;
  if (!(await isStillHere(meeting, 'closed'))) return false;
  if (ms < STEADY) meeting.leaveMeeting(SENT_OUT);
  return ms >= STEADY;
}
