import { openActionPanel, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoMeetingInfo = (controller: InRoomController) =>
  openActionPanel(controller, '/MeetingInfoContent', {
    statistics: () => openPanel(controller, '/MeetingStatisticsContent'),
  });
