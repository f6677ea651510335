import { route } from '../../../core/navigation';
import type { Meeting } from '../../../meeting/Meeting';

declare module '../../../core/navigation' {
  interface Routes {
    '/WaitingRoom': { args: { meeting: Meeting } };
  }
}

export default [
  route('/WaitingRoom', () => import('./WaitingRoomPage'), { transition: 'up', isBlack: true }),
];
