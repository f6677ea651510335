import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoMember = (controller: InRoomController) => openPanel(controller, '/MeetingMember');

export function gotoWaitingRoom(controller: InRoomController) {
  controller.cards.hideWaiting();
  return gotoMember(controller);
}

/** Whoever was not let in still waits, and the card still says so. */
export const agreeAllWaitingRoom = ignoreWhileBusy(async ({ cards, meeting }: InRoomController) => {
  const waiting = meeting.waitingRoom.waitingMembers.value;
  if ((await meeting.operations.agreeAllWaitingRoom()).ok) cards.hideWaiting(waiting);
});

export function gotoHand(controller: InRoomController) {
  controller.cards.hideHands();
  return openPanel(controller, '/MeetingMember', { switchIndex: 1 });
}
