import type { InRoomController } from '../room/InRoomController';
import { openPanel } from '../room/openPanel';

export const gotoMember = (room: InRoomController) => openPanel(room, '/MeetingMember');

export function gotoWaitingRoom(room: InRoomController) {
  room.cards.hideWaiting();
  return gotoMember(room);
}

export function agreeAllWaitingRoom(room: InRoomController) {
  room.cards.hideWaiting();
  return room.meeting.operations.agreeAllWaitingRoom();
}

export function gotoHand(room: InRoomController) {
  room.cards.hideHands();
  return openPanel(room, '/MeetingMember', { switchIndex: 1 });
}
