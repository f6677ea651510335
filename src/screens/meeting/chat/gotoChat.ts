import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoChat = (room: InRoomController) => openPanel(room, '/MeetingChat');

/** To the room in which the message on the card was written. */
export const gotoCardChat = (room: InRoomController) =>
  openPanel(room, '/MeetingChat', room.cards.chat.value?.fromWaitingRoom ? { switchIndex: 1 } : undefined);
