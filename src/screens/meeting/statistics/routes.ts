import type { Route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingStatisticsContent': object;
  }
}

export default [] as Route[];
