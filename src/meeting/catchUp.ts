import { isPassing } from '../api/failures';
import { httpGetAllMemberData } from '../api/meeting';
import { JoinType } from '../api/records/meeting';
import { MemType } from '../api/records/member';
import { isResult, ResultCode } from '../api/resultCodes';
import type { Meeting } from './Meeting';
import { notHere } from './notHere';
import { reload, reloadAll } from './reload';

/**
 * After a time in which nothing could be heard: loads everything anew, and takes the person where the service has them
 * by now. Answers whether they are still where they were.
 */
export async function catchUp(meeting: Meeting): Promise<boolean> {
  const { stage, members, selfMember, events } = meeting;
  if (stage.value.name === 'waitingRoom') return catchUpAtTheDoor(meeting);
  if (stage.value.name !== 'inMeeting' || !(await reloadAll(meeting))) return false;
  if (members.getMemberModel(selfMember.memid)) events.emit('MeetingGroupOrGroupMemberChange');
  else await notHere(meeting);
  return !meeting.signal.aborted;
}

async function catchUpAtTheDoor(meeting: Meeting): Promise<boolean> {
  await reload(meeting, 'seq');
  const place = await placeAtTheDoor(meeting);
  if (meeting.signal.aborted) return false;
  if (place === 'inside') meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
  if (place === 'gone') meeting.lost();
  if (place === 'over') meeting.ended();
  return !meeting.signal.aborted;
}

/**
 * Where the service has somebody who waits to be let in. It may tell who is where to those inside alone: nobody is taken
 * for gone whom it has never told that they wait.
 */
export async function placeAtTheDoor({ uuid, selfMember, waitingRoom }: Meeting) {
  const list = await httpGetAllMemberData(uuid);
  if (!list.ok && isPassing(list.error)) return undefined;
  if (!list.ok && isResult(list.error, ResultCode.noSuchMeeting)) return 'over';
  const own = list.ok && list.value.memlist?.find(({ memid }) => memid === selfMember.memid);
  if (own) waitingRoom.isTold = true;
  if (own) return own.mem_type === MemType.waiting ? 'waiting' : 'inside';
  return waitingRoom.isTold ? 'gone' : undefined;
}
