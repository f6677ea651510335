import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export async function gotoMeetingLayout(controller: InRoomController) {
  const { pageSize, autoPageInterval, autoPageTurn, currentPage } = controller.gallery;
  const layout = {
    tiles: pageSize.value,
    pollTime: autoPageInterval.value,
    polling: autoPageTurn.value,
  };
  const chosen = await openPanel(controller, '/MeetingLayout', layout);
  if (!chosen) return;
  if (chosen.tiles !== pageSize.value) currentPage.value = 1;
  pageSize.value = chosen.tiles;
  autoPageTurn.value = chosen.polling;
  if (chosen.polling) autoPageInterval.value = chosen.pollTime;
}
