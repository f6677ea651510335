import { type ReadonlySignal, signal } from '@preact/signals';
import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { ShareAction } from '../../../host/protocol';

/** `watched` and `left` are for another member's share, `own` is for the user's. */
export type ShareViewState = 'none' | 'watched' | 'own' | 'left';

const STATES_BY_HOST_APP_NUMBER: ShareViewState[] = ['none', 'watched', 'own', 'left'];
const alertFromHost = (given: unknown) => ({
  shareState: signal(STATES_BY_HOST_APP_NUMBER[isObject(given) ? Number(given.shareState) : 0] ?? 'none'),
});

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingShareAlert': { args: { shareState: ReadonlySignal<ShareViewState> }; result: ShareAction };
    '/MeetingShartStart': { args: undefined; result: { type: 'shareScreen' | 'shareWhiteboard' } };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingShareAlert', () => import('./MeetingShareAlertPage'), { ...panel, fromHost: alertFromHost }),
  route('/MeetingShartStart', () => import('./MeetingShareStartPage'), panel),
];
