import { route } from '../../../core/navigation';
import type { SpeakingCountDown } from './SpeakingCountDown';

declare module '../../../core/navigation' {
  interface Routes {
    '/CreateCountDown': { result: 'startCountDown' };
    /** For the room's count-down, or that of the host app's own meeting screen. */
    '/MeetingCountDown': {
      args: { countDown: SpeakingCountDown } | { fromHostApp: unknown };
      result: 'pauseCountDown' | 'continueCountDown' | 'finishCountDown';
    };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/CreateCountDown', () => import('./CreateCountDownContent'), panel),
  route('/MeetingCountDown', () => import('./CountDownHandleContent'), {
    ...panel,
    fromHost: (fromHostApp) => ({ fromHostApp }),
  }),
];
