import { route } from '../../core/navigation';
import type { Goal } from '../../meeting/stage';

/** An invitation as the host application hands it over. */
export interface PushedInvitation {
  createuname?: string;
  confid?: string;
  /** The name to join with, when not the own. */
  username?: string;
}

declare module '../../core/navigation' {
  interface Routes {
    '/EnterMeeting': object;
    /** Answers the chosen number, or true when all were cleared. */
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
