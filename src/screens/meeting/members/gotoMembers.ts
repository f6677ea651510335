import { once } from '../../../core/once';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoMember = (room: InRoomController) => openPanel(room, '/MeetingMember');

export function gotoWaitingRoom(room: InRoomController) {
  room.cards.hideWaiting();
  return gotoMember(room);
}

/** Whoever was not let in still waits, and the card still says so. */
export const agreeAllWaitingRoom = once(async ({ cards, meeting }: InRoomController) => {
  const waiting = meeting.waitingRoom.waitingMembers.value;
  if ((await meeting.operations.agreeAllWaitingRoom()).ok) cards.hideWaiting(waiting);
});

export function gotoHand(room: InRoomController) {
  room.cards.hideHands();
  return openPanel(room, '/MeetingMember', { switchIndex: 1 });
}
