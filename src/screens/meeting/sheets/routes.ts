import { route } from '../../../core/navigation';

/** What the more sheet is told, by the room or the host; what is left out is as the running meeting has it. */
export interface MoreArguments {
  /** 0 for a meeting, else for a webinar. */
  isLive?: string | number;
  role?: number;
  /** 1 while the own hand is up. */
  israisehand?: string | number;
  /** 1 while a speaking count-down runs. */
  isCountDown?: string | number;
}

export type MoreAction =
  | 'gotoInvite'
  | 'gotoChat'
  | 'gotoGroup'
  | 'GoToCreateGroup'
  | 'startRecord'
  | 'pauseRecord'
  | 'continueRecord'
  | 'finishRecord'
  | 'gotoMeetingLayout'
  | 'gotoCreateCountDown'
  | 'gotoSet'
  | 'selfHandDown';

/** How the gallery looks, as the host tells and is told it too. */
export interface GalleryLayout {
  /** Tiles on a page: '4', '6' or '9'. */
  layoutType: string;
  /** '1' while the gallery turns its pages by itself. */
  polling: string;
  /** Seconds that a page stays, '0' when never set. */
  pollTime: string;
}

/** Leaves the meeting, ends it, ends it with all its groups, or returns from a group. */
export type LeaveAction = 'leaveMeeting' | 'endingMeeting' | 'stopBo' | 'leaveBO';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingHomeMoreSet': { args: MoreArguments | undefined; result: MoreAction };
    '/MeetingLayout': { args: GalleryLayout | undefined; result: GalleryLayout };
    '/MeetingInfoContent': { args: undefined; result: 'statistics' };
    '/EndMeeting': { args: undefined; result: LeaveAction };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingHomeMoreSet', () => import('./MeetingHomeMoreSet'), look),
  route('/MeetingLayout', () => import('./MeetingLayoutContent'), look),
  route('/MeetingInfoContent', () => import('./MeetingInfoContent'), look),
  route('/EndMeeting', () => import('./EndMeetingContent'), look),
];
