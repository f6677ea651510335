import { failureOf } from '../../../api/failures';
import { whileBusy } from '../../../ui/above/busy';
import { showNotice } from '../../../ui/above/notice';
import { choose } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { mayEndMeeting } from './waysToLeave';

export function gotoEndMeet(room: InRoomController) {
  const { meeting } = room;
  return choose(room, '/EndMeeting', {
    leaveMeeting: () => meeting.leaveMeeting(),
    endingMeeting: () => end(room),
    stopBo: () => end(room),
    leaveBO: () => meeting.groups.leaveGroup(),
  });
}

/** Ends the main meeting with all its groups. */
async function end({ meeting }: InRoomController) {
  if (!mayEndMeeting(meeting.selfMember)) return showNotice('您无权结束会议', 'fail');
  const outcome = await whileBusy(meeting.endMeeting());
  if (!outcome.ok) await showNotice(failureOf('结束会议失败', outcome.error), 'fail');
}
