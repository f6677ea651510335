import type { Route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/HistoryHome': object;
  }
}

export default [] as Route[];
