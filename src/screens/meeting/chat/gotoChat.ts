import { MemType } from '../../../api/records/member';
import { Member } from '../../../meeting/Member';
import { openPanel } from '../openPanel';
import type { InRoomController } from '../room/InRoomController';
import { membersOf } from './trackReceivers';

export const gotoChat = (controller: InRoomController) => openPanel(controller, '/MeetingChat');

/** Opens the chat of the message on the card. The answer to a private message goes to its sender alone. */
export function gotoCardChat(controller: InRoomController) {
  const { fromWaitingRoom, privateSender } = controller.cards.pressedChat ?? {};
  const members = membersOf(controller.meeting, fromWaitingRoom ? MemType.waiting : MemType.meeting);
  const sender = members.find(({ memid }) => memid === privateSender?.memid);
  return openPanel(controller, '/MeetingChat', {
    switchIndex: fromWaitingRoom ? 1 : undefined,
    sendToModel: sender ?? (privateSender && new Member(privateSender)),
  });
}
