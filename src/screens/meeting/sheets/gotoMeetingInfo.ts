import type { InRoomController } from '../room/InRoomController';
import { choose, openPanel } from '../room/openPanel';

export const gotoMeetingInfo = (room: InRoomController) =>
  choose(room, '/MeetingInfoContent', { statistics: () => openPanel(room, '/MeetingStatisticsContent') });
