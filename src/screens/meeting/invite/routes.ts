import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { InviteAction } from '../../../host/protocol';
import type { ContactSelectViewModel } from './ContactSelectViewModel';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetinginviteAlert': { result: InviteAction };
    /** Answers 1 when somebody was invited. */
    '/DialInvite': { result: 1 };
    /** Invites up to five people, or lets the host have a `single` one. */
    '/contactSelect': { args: { single: true } | undefined; result: { name: string; phone: string } };
    '/selectedContact': { args: { model: ContactSelectViewModel } };
    /** Answers 1 when a room system was paired. */
    '/SipInvite': { result: 1 };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetinginviteAlert', () => import('./MeetingInviteAlertPage'), look),
  route('/DialInvite', () => import('./DialInvitePage'), look),
  route('/contactSelect', () => import('./ContactSelectPage'), {
    ...look,
    fromHost: (given) => (isObject(given) && given.type === 'single' ? { single: true as const } : undefined),
  }),
  route('/selectedContact', () => import('./SelectedContactPage'), look),
  route('/SipInvite', () => import('./SipInvitePage'), look),
];
