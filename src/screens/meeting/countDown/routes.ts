import { route } from '../../../core/navigation';
import type { SpeakingCountDown } from './SpeakingCountDown';

declare module '../../../core/navigation' {
  interface Routes {
    '/CreateCountDown': { result: 'startCountDown' };
    /** Of the room, or of the host's own meeting screen. */
    '/MeetingCountDown': {
      args: { countDown: SpeakingCountDown } | { ofHost: unknown };
      result: 'pauseCountDown' | 'continueCountDown' | 'finishCountDown';
    };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/CreateCountDown', () => import('./CreateCountDownContent'), look),
  route('/MeetingCountDown', () => import('./CountDownHandleContent'), {
    ...look,
    fromHost: (ofHost) => ({ ofHost }),
  }),
];
