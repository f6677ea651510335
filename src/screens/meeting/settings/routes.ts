import type { Route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingSet': object;
  }
}

export default [] as Route[];
