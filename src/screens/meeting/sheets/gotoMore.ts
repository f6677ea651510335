import { gotoChat } from '../chat/gotoChat';
import { gotoCountDown } from '../countDown/gotoCountDown';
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

async function gotoMeetingLayout(room: InRoomController) {
  const { pageSize, autoPageInterval, autoPageTurn, currentPage } = room.gallery;
  const layout = {
    tiles: pageSize.value,
    pollTime: autoPageInterval.value,
    polling: autoPageTurn.value,
  };
  const chosen = await openPanel(room, '/MeetingLayout', layout);
  if (!chosen) return;
  if (chosen.tiles !== pageSize.value) currentPage.value = 1;
  pageSize.value = chosen.tiles;
  autoPageTurn.value = chosen.polling;
  if (chosen.polling) autoPageInterval.value = chosen.pollTime;
}
