import { route } from '../../../core/navigation';

/** The codes for white, black and green. */
export const BACKGROUNDS = ['0', '1', '2'] as const;
export type BoardBackground = (typeof BACKGROUNDS)[number];

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingShareWhiteBoard': { args: undefined; result: BoardBackground };
    '/ShareWhiteboardPage': { args: BoardBackground };
  }
}

export default [
  route('/MeetingShareWhiteBoard', () => import('./MeetingShareWhiteBoardPage'), {
    transition: 'panel',
    overlay: true,
  }),
  route('/ShareWhiteboardPage', () => import('./ShareWhiteboardPage'), {
    transition: 'none',
    isCaptured: true,
  }),
];
