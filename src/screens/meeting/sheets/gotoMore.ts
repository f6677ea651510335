import { gotoChat } from '../chat/gotoChat';
import { gotoCountDown } from '../countDown/gotoCountDown';
import { gotoMeetingLayout } from '../gallery/gotoMeetingLayout';
import { gotoCreateGroup, gotoGroups } from '../groups/gotoGroups';
import { gotoInvite } from '../invite/gotoInvite';
import { openActionPanel, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export function gotoMore(controller: InRoomController) {
  const { operations } = controller.meeting;
  return openActionPanel(
    controller,
    '/MeetingHomeMoreSet',
    {
      gotoSet: () => openPanel(controller, '/MeetingSet'),
      selfHandDown: () => operations.memberHandleUp(false),
      gotoChat: () => gotoChat(controller),
      gotoInvite: () => gotoInvite(controller),
      gotoMeetingLayout: () => gotoMeetingLayout(controller),
      gotoCreateCountDown: () => gotoCountDown(controller),
      startRecord: () => operations.cloudRecordStart(),
      finishRecord: () => operations.cloudRecordStop(),
      pauseRecord: () => operations.cloudRecordPause(),
      continueRecord: () => operations.cloudRecordContinue(),
      GoToCreateGroup: () => gotoCreateGroup(controller),
      gotoGroup: () => gotoGroups(controller),
    },
    { isCountDown: controller.countDown.isRunning },
  );
}
