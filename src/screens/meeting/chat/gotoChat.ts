import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoChat = (controller: InRoomController) => openPanel(controller, '/MeetingChat');

/** To the room in which the message on the card was written. */
export const gotoCardChat = (controller: InRoomController) =>
  openPanel(
    controller,
    '/MeetingChat',
    controller.cards.chat.value?.fromWaitingRoom ? { switchIndex: 1 } : undefined,
  );
