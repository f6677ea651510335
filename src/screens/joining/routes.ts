import { route } from '../../core/navigation';
import type { Goal } from '../../meeting/stage';

/** The data of a call that the host app passes. */
export interface PushedInvitation {
  createuname?: string;
  confid?: string;
  /** The name to join with. The default is the user's name. */
  username?: string;
}

declare module '../../core/navigation' {
  interface Routes {
    '/EnterMeeting': object;
    /** Returns the selected number, or `true` if the history was cleared. */
    '/MeetingJoinHistory': { result: string | true };
    '/MeetingConnecting': { args: Goal & { hangUp: () => void } };
    '/InvitedJoinMeeting': { args: PushedInvitation };
    '/MeetingPadTransition': object;
  }
}

export default [
  route('/EnterMeeting', () => import('./EnterMeetingPage'), { transition: 'up' }),
  route('/MeetingJoinHistory', () => import('./AllJoinMeetingHistory'), { transition: 'up', overlay: true }),
  route('/MeetingConnecting', () => import('./MeetingConnectingPage'), { transition: 'up', isBlack: true }),
  route('/InvitedJoinMeeting', () => import('./InvitedJoinMeetingPage'), { isBlack: true, isCall: true }),
  route('/MeetingPadTransition', () => import('./MeetingPadTransitionPage'), {
    transition: 'none',
    overlay: true,
  }),
];
