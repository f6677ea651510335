import { route } from '../../../core/navigation';

/** '1' another member's share is in view, '2' the own one is on, '3' the person has left the view, else '0'. */
export type ShareViewState = '0' | '1' | '2' | '3';

export type ShareAction = 'startShare' | 'stopShare' | 'quitShare' | 'goBackShare';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingShareAlert': { args: { shareState: ShareViewState } | undefined; result: ShareAction };
    '/MeetingShartStart': { args: undefined; result: { type: 'shareScreen' | 'shareWhiteboard' } };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingShareAlert', () => import('./MeetingShareAlertPage'), look),
  route('/MeetingShartStart', () => import('./MeetingShareStartPage'), look),
];
