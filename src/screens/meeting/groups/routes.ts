import type { ReadonlySignal } from '@preact/signals';
import type { MeetGroupInfo } from '../../../api/records/meeting';
import { tryRead } from '../../../api/records/record';
import { TemplateModel } from '../../../api/records/template';
import { route } from '../../../core/navigation';
import type { Member } from '../../../meeting/Member';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingGroup': object;
    /** Returns 1 if the groups were created. */
    '/CreateGroup': { result: 1 };
    /** Chooses one of all groups, or of those that have `invited` the host. Closes when `isNeeded` becomes false. */
    '/JoinSelectGroup': {
      args: { invited: boolean; isNeeded?: ReadonlySignal<boolean> };
      result: MeetGroupInfo;
    };
    '/MoveGroupMember': { args: { member: Member } };
    '/GroupSelectMember': { result: readonly Member[] };
    '/CreateRadio': object;
    '/GroupSet': object;
    /** Takes the selected group template and returns the new one. `undefined` means none. */
    '/SelectMeetingGroup': { args: TemplateModel | undefined; result: TemplateModel };
  }
}

const panel = { transition: 'panel', overlay: true } as const;
const sheet = { transition: 'up', overlay: true } as const;

export default [
  route('/MeetingGroup', () => import('./MeetingGroupPage'), { transition: 'up' }),
  route('/CreateGroup', () => import('./CreateGroupPage'), panel),
  route('/JoinSelectGroup', () => import('./JoinSelectGroupPage'), panel),
  route('/MoveGroupMember', () => import('./MoveGroupMemberPage'), panel),
  route('/GroupSelectMember', () => import('./GroupSelectMemberPage'), sheet),
  route('/CreateRadio', () => import('./CreateRadioPage'), sheet),
  route('/GroupSet', () => import('./GroupSetPage'), { transition: 'up' }),
  route('/SelectMeetingGroup', () => import('./SelectMeetingGroupPage'), {
    transition: 'up',
    fromHost: (given) => tryRead(TemplateModel, given),
    toHost: TemplateModel.write,
  }),
];
