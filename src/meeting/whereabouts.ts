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

/** Whoever is gone from a group may be in the main meeting, or at its door. A group may also end before that does. */
async function look(meeting: Meeting, known?: Place): Promise<Place | 'mainMeeting' | undefined> {
  const { isMainMeeting, mainUuid } = meeting.groups;
  const place = known ?? (await placeOf(meeting));
  if (isMainMeeting.value || place === 'inside') return place;
  const main = await placeOf(meeting, mainUuid);
  if (main === 'waiting' || !place) return main === 'waiting' ? main : undefined;
  const isFree = main === 'inside' || (main === 'missing' && place === 'over');
  return isFree ? 'mainMeeting' : main;
}

/** Why somebody who is missed is taken for gone, as they are told. */
const farewells = {
  /** Two lists were without them. */
  missed: '网络原因，已断开会议',
  /** The SFU has closed the media room on a line that held. */
  closed: '您已在别处入会或被移出会议',
};

/** Looks where the person is, and goes on as `stays` does. */
export const isStillHere = async (meeting: Meeting, doubt?: keyof typeof farewells) =>
  stays(meeting, await look(meeting), doubt);

/** The service says that this room is over. */
export const roomEnded = async (meeting: Meeting) => stays(meeting, await look(meeting, 'over'), 'missed');

/** Answers whether the person stays in this room. If not, they are on the way to where the service has them. */
export async function stays(
  meeting: Meeting,
  place: Awaited<ReturnType<typeof look>>,
  doubt?: keyof typeof farewells,
): Promise<boolean> {
  const { isAtTheDoor, isComing, signal } = meeting;
  if (meeting.hasLeft) return false;
  if (!place || place === meeting.place) return true;
  const isMissed = place === 'missing' || place === 'mainMeeting';
  // whoever can't come in goes back to where they were
  if (isMissed && isComing) return true;
  if (isMissed && !doubt) {
    meeting.inbox.letThrough();
    return (await clock.sleep(PAUSE, signal)) && isStillHere(meeting, 'missed');
  }
  switch (place) {
    case 'inside':
      meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
      break;
    case 'mainMeeting':
      void meeting.backMainMeeting();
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
      meeting.leaveMeeting(isAtTheDoor ? '您已不在等待室中' : farewells[doubt!]);
  }
  return false;
}

/** The SFU has closed the media room on a line that held, `ms` after it did so before. Answers whether to come anew. */
export async function outlivesRoom(meeting: Meeting, ms: number): Promise<boolean> {
  if (!(await clock.sleep(LAST_WORD, meeting.signal))) return false;
  if (!(await isStillHere(meeting, 'closed'))) return false;
  if (ms < STEADY) meeting.leaveMeeting(farewells.closed);
  return ms >= STEADY;
}
