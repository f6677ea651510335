import type { Route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/CreateMeetingSet': { args: { type: 'normal' } };
  }
}

export default [] as Route[];
