import { route } from '../../../core/navigation';
import type { Member } from '../../../meeting/Member';
import type { HandleMemberType } from './memberItems';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 shows the raised hands. */
    '/MeetingMember': { args: { switchIndex: 1 } | undefined };
    /** `opener` is the page that shows the member: it closes when they are removed. */
    '/MeetingMemberHandle': {
      args: { type: HandleMemberType; model: Member; opener: Pick<Page, 'close'> };
    };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingMember', () => import('./MeetingMemberPage'), look),
  route('/MeetingMemberHandle', () => import('./MeetingMemberHandlePage'), look),
];
