import { type HttpErrorModel, isPassing, SESSION_EXPIRED } from '../api/failures';
import { httpGetAllMemberData, httpGetMeetingInfo } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import type { Meeting } from './Meeting';

/**
 * The service refuses what everybody in the meeting may ask, or does not name the person among them. Perhaps the meeting
 * is over, or they were sent to its waiting room and have not heard of it. `what` has failed, if they were on the way in.
 */
export async function notHere(meeting: Meeting, error?: HttpErrorModel, what = '') {
  if (error === SESSION_EXPIRED) return;
  const isOver = error && isResult(error, ResultCode.noSuchMeeting);
  if (isOver && !meeting.way.leadsElsewhere) return meeting.ended();
  // the service may tell those who wait nothing
  if (meeting.stage.value.name === 'waitingRoom') return;
  if (!error || !isPassing(error)) await goToTheDoor(meeting);
  if (meeting.signal.aborted) return;
  if (error && meeting.stage.value.name === 'connecting') meeting.fail(what, error);
  else meeting.lost();
}

/** If the service has the person in the waiting room, which is that of the main meeting. */
async function goToTheDoor(meeting: Meeting) {
  const { mainUuid } = meeting.groups;
  const [main, place] = await Promise.all([httpGetMeetingInfo(mainUuid), placeOf(meeting, mainUuid)]);
  if (!main.ok || place !== 'waiting' || meeting.signal.aborted) return;
  meeting.hostRequireJoinWaitingRoom({ ...meeting.replyAt(JoinType.waitingRoom), conf: main.value });
}

/**
 * Where the service has the person at this device. It may tell who is where to those inside alone: nobody is taken for
 * gone whom it has never named.
 */
export async function placeOf(meeting: Meeting, uuid = meeting.uuid) {
  const { selfMember, members } = meeting;
  const list = await httpGetAllMemberData(uuid);
  if (!list.ok && isPassing(list.error)) return undefined;
  if (!list.ok && isResult(list.error, ResultCode.noSuchMeeting)) return 'over';
  const own = list.ok && list.value.memlist?.find(({ memid }) => memid === selfMember.memid);
  if (own) members.isSelfNamed = true;
  if (own) return own.mem_type === MemType.waiting ? 'waiting' : 'inside';
  return members.isSelfNamed ? 'gone' : undefined;
}
