import { route } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import type { ChatRoom } from '../../../meeting/rules/chat';

export type ReceiverChoice = Member | 'everybody';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 shows the chat with the waiting room. `sendToModel` receives the next message. */
    '/MeetingChat': { args: { switchIndex?: 1; sendToModel?: Member } | undefined };
    /** Chooses the receiver of the next message. `selected` is the current one. */
    '/MeetChatSelect': {
      args: { room: ChatRoom; selected: ReceiverChoice | undefined };
      result: ReceiverChoice;
    };
    '/WaitRoomChat': { args: { meeting: Meeting } };
    '/LiveMeetChat': object;
  }
}

export default [
  route('/MeetingChat', () => import('./MeetingChatPage'), { transition: 'up' }),
  route('/MeetChatSelect', () => import('./MeetingChatSelectPage'), { transition: 'panel', overlay: true }),
  route('/WaitRoomChat', () => import('./WaitRoomChatPage'), { transition: 'up' }),
  route('/LiveMeetChat', () => import('./LiveMeetChatPage')),
];
