import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingSet': object;
    /** Sets who may chat, in the running meeting or in a webinar of the host app. Returns the new scope. */
    '/MeetChatSet': { args: { isLive: boolean; chatScope: number }; result: number };
    '/ShareTypeSelect': object;
    /** Opened by the host app. The modes are 0 for no watermark, 1 for one line and 2 for several lines. */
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
    fromHost: (given) => {
      const mode = isObject(given) ? Number(given.waterMarkMode ?? 1) : 1;
      return { waterMarkMode: [0, 1, 2].includes(mode) ? mode : 1 };
    },
  }),
];
