import { JoinType } from '../api/records/meeting';
import type { Meeting } from './Meeting';
import { notHere, placeOf } from './notHere';
import { reload, reloadAll } from './reload';

/**
 * After a time in which nothing could be heard: loads everything anew, and takes the person where the service has them
 * by now. Answers whether they are still where they were.
 */
export async function catchUp(meeting: Meeting): Promise<boolean> {
  const { stage, members, selfMember, events } = meeting;
  if (stage.value.name === 'waitingRoom') return catchUpAtTheDoor(meeting);
  if (stage.value.name !== 'inMeeting' || !(await reloadAll(meeting))) return false;
  if (members.isSelfNamed && !members.getMemberModel(selfMember.memid)) await notHere(meeting);
  else events.emit('MeetingGroupOrGroupMemberChange');
  return !meeting.signal.aborted;
}

async function catchUpAtTheDoor(meeting: Meeting): Promise<boolean> {
  await reload(meeting, 'seq');
  const place = await placeOf(meeting);
  if (meeting.signal.aborted) return false;
  if (place === 'inside') meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
  if (place === 'gone') meeting.leaveMeeting('您已不在等待室中');
  if (place === 'over') meeting.ended();
  return !meeting.signal.aborted;
}
