import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingSet': object;
    /** Whom people may write to in the running meeting, or in a webinar of the host application; answers it as well. */
    '/MeetChatSet': { args: { isLive: boolean; chatScope: number }; result: number };
    '/ShareTypeSelect': object;
    /** For the host application: 1 one line, 2 several. */
    '/WaterMarkSet': { args: { waterMarkMode: number }; result: number };
  }
}

export default [
  route('/MeetingSet', () => import('./MeetingSetPage'), { transition: 'up' }),
  route('/MeetChatSet', () => import('./MeetChatSetPage'), {
    fromHost: (given) => {
      const { isLive, chatScope } = isObject(given) ? given : {};
      return { isLive: isLive === true, chatScope: Number(chatScope) || 0 };
    },
  }),
  route('/ShareTypeSelect', () => import('./ShareTypeSelectPage'), { transition: 'up' }),
  route('/WaterMarkSet', () => import('./WaterMarkSetPage'), {
    transition: 'panel',
    overlay: true,
    fromHost: (given) => ({ waterMarkMode: isObject(given) && Number(given.waterMarkMode) === 2 ? 2 : 1 }),
  }),
];
