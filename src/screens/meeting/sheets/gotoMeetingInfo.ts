import { choose, openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoMeetingInfo = (room: InRoomController) =>
  choose(room, '/MeetingInfoContent', { statistics: () => openPanel(room, '/MeetingStatisticsContent') });
