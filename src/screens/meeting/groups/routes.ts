import type { MeetGroupInfo } from '../../../api/records/meeting';
import type { Route } from '../../../core/navigation';
import type { Member } from '../../../meeting/Member';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingGroup': object;
    /** Answers 1 when the groups were created. */
    '/CreateGroup': { result: 1 };
    /** The host was `invited` there, or the person may choose. */
    '/JoinSelectGroup': {
      args: { groups: readonly MeetGroupInfo[]; invited: boolean };
      result: MeetGroupInfo;
    };
    '/MoveGroupMember': { args: { member: Member } };
  }
}

export default [] as Route[];
