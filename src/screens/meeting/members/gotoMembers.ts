/*
 * Opens the list of members from the meeting room and handles the cards that announce waiting
 * members and raised hands. The functions that lead to the list for a card hide that card first.
 */
import { ignoreWhileBusy } from '../../../core/ignoreWhileBusy';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';

export const gotoMember = (controller: InRoomController) => openPanel(controller, '/MeetingMember');

export function gotoWaitingRoom(controller: InRoomController) {
  controller.cards.hideWaiting();
  return gotoMember(controller);
}

/** Admits the members on the card. If the service rejects that, or others have arrived meanwhile, the card stays. */
export const agreeAllWaitingRoom = ignoreWhileBusy(async ({ cards, meeting }: InRoomController) => {
  // Compared with `seen` after the reply. With three waiting and two seen, one member was not part
  // of the request, so the card must stay for them.
  const waiting = meeting.waitingRoom.waitingMembers.value;
  const seen = cards.seenWaiting();
  if (!seen.length) return;
  const reply = await meeting.operations.agreeAllWaitingRoom(seen);
  if (reply.ok && seen.length === waiting.length) cards.hideWaiting(waiting);
});

export function gotoHand(controller: InRoomController) {
  controller.cards.hideHands();
  return openPanel(controller, '/MeetingMember', { switchIndex: 1 });
}
