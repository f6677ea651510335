import type { Route } from '../../../core/navigation';

declare module '../../../core/navigation' {
  interface Routes {
    /** `switchIndex` 1 shows the raised hands. */
    '/MeetingMember': { args: { switchIndex: 1 } | undefined };
    /** Answers 1 when somebody was invited. */
    '/DialInvite': { result: 1 };
    '/contactSelect': object;
  }
}

export default [] as Route[];
