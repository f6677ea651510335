import { route } from '../../../core/navigation';
import type { Member } from '../../../meeting/Member';
import type { HandleMemberType } from './memberItems';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 opens the tab with the raised hands. */
    '/MeetingMember': { args: { switchIndex: 1 } | undefined };
    /** `opener` is the page on which the member was pressed. It closes if they are removed. */
    '/MeetingMemberHandle': {
      args: { type: HandleMemberType; model: Member; opener: Pick<Page, 'close'> };
    };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingMember', () => import('./MeetingMemberPage'), panel),
  route('/MeetingMemberHandle', () => import('./MeetingMemberHandlePage'), panel),
];
