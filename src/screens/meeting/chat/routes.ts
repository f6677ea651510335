import { route } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import type { ChatRoom } from '../../../meeting/rules/chat';

export type Chosen = Member | 'everybody';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 shows the chat with the waiting room. `sendToModel` gets the next message. */
    '/MeetingChat': { args: { switchIndex?: 1; sendToModel?: Member } | undefined };
    /** Who gets the next message in a chat; `selected` is who would get it now. */
    '/MeetChatSelect': { args: { room: ChatRoom; selected: Chosen | undefined }; result: Chosen };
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
