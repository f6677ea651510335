import { route } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';

declare module '../../../core/navigation' {
  interface Routes {
    '/InMeeting': { args: { meeting: Meeting } };
  }
}

export default [route('/InMeeting', () => import('./InRoomPage'), { transition: 'none', isBlack: true })];
