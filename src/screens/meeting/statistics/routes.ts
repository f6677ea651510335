import { route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingStatisticsContent': object;
  }
}

export default [
  route('/MeetingStatisticsContent', () => import('./MeetingStatisticsPage'), {
    transition: 'panel',
    overlay: true,
  }),
];
