import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { ShareAction } from '../../../host/protocol';

/** Of another member's share whether the person watches it or has left it. */
export type ShareViewState = 'none' | 'watched' | 'own' | 'left';

const STATES_OF_HOST: ShareViewState[] = ['none', 'watched', 'own', 'left'];
const alertFromHost = (given: unknown) => ({
  shareState: STATES_OF_HOST[isObject(given) ? Number(given.shareState) : 0] ?? 'none',
});

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingShareAlert': { args: { shareState: ShareViewState }; result: ShareAction };
    '/MeetingShartStart': { args: undefined; result: { type: 'shareScreen' | 'shareWhiteboard' } };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingShareAlert', () => import('./MeetingShareAlertPage'), { ...look, fromHost: alertFromHost }),
  route('/MeetingShartStart', () => import('./MeetingShareStartPage'), look),
];
