import { JoinType } from '../api/records/meeting';
import type { Meeting } from './Meeting';
import { reloadAll } from './reload';

/**
 * After a time in which nothing could be heard: loads everything anew, and takes the person where the service has them
 * by now. Answers whether they are still where they were.
 */
export async function catchUp(meeting: Meeting): Promise<boolean> {
  const { stage, members, waitingRoom, selfMember, events } = meeting;
  const { name } = stage.value;
  if (name !== 'inMeeting' && name !== 'waitingRoom') return false;
  if (!(await reloadAll(meeting))) return false;
  const { memid } = selfMember;
  const isInside = members.getMemberModel(memid) !== undefined;
  const isWaiting = waitingRoom.waitingMembers.value.some((member) => member.memid === memid);
  if (name === 'inMeeting' ? isInside : isWaiting) {
    events.emit('MeetingGroupOrGroupMemberChange');
    return true;
  }
  if (isInside) meeting.hostRequireJoinMeeting(meeting.replyAt(JoinType.join));
  else if (isWaiting) meeting.hostRequireJoinWaitingRoom(meeting.replyAt(JoinType.waitingRoom));
  else meeting.lost();
  return false;
}
