import type { HistoryDetailModel } from '../../api/records/history';
import type { SignInMemberListModel } from '../../api/records/rollCall';
import { route } from '../../core/navigation';
import type { GivenTask } from '../../host/protocol';
import type { SignedIn } from './answers';

/** Made for the host application, but for the answers of one person. */
declare module '../../core/navigation' {
  interface Routes {
    /** A new roll call, or another look at that with this id; answers the id. */
    '/SignIn': { args: string | GivenTask | undefined; result: string };
    /** Whom a webinar's roll call asks, one of `RANGES`; over a running meeting it is a panel. */
    '/SelectMemberRangePage': {
      args: { isMeeting?: boolean; memberSelected?: string } | undefined;
      result: string;
    };
    /** Who signed in: of a meeting that is over, else of the roll call that the host tells of. */
    '/HistoryMeetSignInList': {
      args: { meetData: HistoryDetailModel; signInData: SignInMemberListModel } | undefined;
    };
    /** Without the meeting while that runs. */
    '/SignInDetail': { args: { person: SignedIn; meeting?: HistoryDetailModel } };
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
