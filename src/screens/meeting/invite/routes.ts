import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { InviteAction } from '../../../host/protocol';
import type { ContactSelectViewModel } from './ContactSelectViewModel';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetinginviteAlert': { result: InviteAction };
    /** Returns 1 if the number was invited. */
    '/DialInvite': { result: 1 };
    /** Invites up to five contacts. With `single` it returns one contact to the host app. */
    '/contactSelect': { args: { single: true } | undefined; result: { name: string; phone: string } };
    '/selectedContact': { args: { model: ContactSelectViewModel } };
    /** Returns 1 if a room system was paired. */
    '/SipInvite': { result: 1 };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetinginviteAlert', () => import('./MeetingInviteAlertPage'), panel),
  route('/DialInvite', () => import('./DialInvitePage'), panel),
  route('/contactSelect', () => import('./ContactSelectPage'), {
    ...panel,
    fromHost: (given) => (isObject(given) && given.type === 'single' ? { single: true as const } : undefined),
  }),
  route('/selectedContact', () => import('./SelectedContactPage'), panel),
  route('/SipInvite', () => import('./SipInvitePage'), panel),
];
