import type { Route } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 shows the chat with the waiting room; `sendToModel` is who is written to. */
    '/MeetingChat': { args: { switchIndex?: 1; sendToModel?: Member } | undefined };
    '/WaitRoomChat': { args: { meeting: Meeting } };
  }
}

export default [] as Route[];
