import type { HistoryDetailModel } from '../../api/records/history';
import type { SignInMemberListModel } from '../../api/records/rollCall';
import { route } from '../../core/navigation';
import type { GivenTask } from '../../host/protocol';
import type { Respondent } from './answers';

/** The host app can open these pages, except "/SignInDetail". */
declare module '../../core/navigation' {
  interface Routes {
    /** Creates a roll call, or edits the one with this id. Returns the id. */
    '/SignIn': { args: string | GivenTask | undefined; result: string };
    /** Selects who takes part, one of `RANGES`. With `isMeeting` it is a panel over the meeting. */
    '/SelectMemberRangePage': {
      args: { isMeeting?: boolean; memberSelected?: string } | undefined;
      result: string;
    };
    /** Without `args`, the host app passes its roll call with "initSigninMemberList". */
    '/HistoryMeetSignInList': {
      args: { meetData: HistoryDetailModel; signInData: SignInMemberListModel } | undefined;
    };
    /** What one person has answered. `meeting` is missing while the meeting runs. */
    '/SignInDetail': { args: { person: Respondent; meeting?: HistoryDetailModel } };
  }
}

export default [
  route('/SignIn', () => import('./CreateSignInPage'), { isForm: true }),
  route('/SelectMemberRangePage', () => import('./SelectMemberRangePage'), {
    transition: 'panel',
    overlay: true,
  }),
  route('/HistoryMeetSignInList', () => import('./HistoryMeetSignInList')),
  route('/SignInDetail', () => import('./SignInDetailPage')),
];
