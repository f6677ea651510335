import { gotoChat } from '../chat/gotoChat';
import { gotoCountDown } from '../countDown/gotoCountDown';
import { gotoMeetingLayout } from '../gallery/gotoMeetingLayout';
import { gotoCreateGroup, gotoGroups } from '../groups/gotoGroups';
import { gotoInvite } from '../invite/gotoInvite';
import { choose, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export function gotoMore(room: InRoomController) {
  const { operations } = room.meeting;
  return choose(
    room,
    '/MeetingHomeMoreSet',
    {
      gotoSet: () => openPanel(room, '/MeetingSet'),
      selfHandDown: () => operations.memberHandleUp(false),
      gotoChat: () => gotoChat(room),
      gotoInvite: () => gotoInvite(room),
      gotoMeetingLayout: () => gotoMeetingLayout(room),
      gotoCreateCountDown: () => gotoCountDown(room),
      startRecord: () => operations.cloudRecordStart(),
      finishRecord: () => operations.cloudRecordStop(),
      pauseRecord: () => operations.cloudRecordPause(),
      continueRecord: () => operations.cloudRecordContinue(),
      GoToCreateGroup: () => gotoCreateGroup(room),
      gotoGroup: () => gotoGroups(room),
    },
    { isCountDown: room.countDown.state.value !== undefined },
  );
}
