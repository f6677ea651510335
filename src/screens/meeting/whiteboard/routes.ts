import type { Route } from '../../../core/navigation';

/** White, black or green. */
export type BoardBackground = '0' | '1' | '2';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingShareWhiteBoard': { result: BoardBackground };
    '/ShareWhiteboardPage': { args: BoardBackground };
  }
}

export default [] as Route[];
