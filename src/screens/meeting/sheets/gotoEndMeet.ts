import { failureOf } from '../../../api/failures';
import { whileBusy } from '../../../ui/overlays/busy';
import { showNotice } from '../../../ui/overlays/notice';
import { openActionPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { mayEndMeeting } from './waysToLeave';

export function gotoEndMeet(controller: InRoomController) {
  const { meeting } = controller;
  return openActionPanel(controller, '/EndMeeting', {
    leaveMeeting: () => meeting.leaveMeeting(),
    endingMeeting: () => end(controller),
    stopBo: () => end(controller),
    leaveBO: () => meeting.groups.leaveGroup(),
  });
}

/** Ends the main meeting and all its groups. */
async function end({ meeting }: InRoomController) {
  if (!mayEndMeeting(meeting.selfMember)) return showNotice('您无权结束会议', 'fail');
  const outcome = await whileBusy(meeting.endMeeting());
  if (!outcome.ok) await showNotice(failureOf('结束会议失败', outcome.error), 'fail');
}
