import { type ReadonlySignal, signal } from '@preact/signals';
import type { Role } from '../../../api/records/member';
import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { MoreAction } from '../../../host/protocol';

/** The arguments of the sheet 更多, from the room or the host app. Missing ones are taken from the running meeting. */
export interface MoreArguments {
  isLive?: boolean;
  role?: Role;
  isHandUp?: boolean;
  /** Whether a speaking count-down runs. It may end while the sheet is open. */
  isCountDown?: ReadonlySignal<boolean>;
}

const moreFromHost = (given: unknown): MoreArguments => {
  if (!isObject(given)) return {};
  const { isLive, role, israisehand, isCountDown } = given;
  return {
    isLive: isLive !== undefined && String(isLive) !== '0',
    role: typeof role === 'number' ? role : undefined,
    isHandUp: israisehand === undefined ? undefined : String(israisehand) === '1',
    isCountDown: signal(String(isCountDown) === '1'),
  };
};

/** In this order: leave the meeting, end it, end it from within a group, or return from a group to the main meeting. */
export type LeaveAction = 'leaveMeeting' | 'endingMeeting' | 'stopBo' | 'leaveBO';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingHomeMoreSet': { args: MoreArguments | undefined; result: MoreAction };
    '/MeetingInfoContent': { args: undefined; result: 'statistics' };
    '/EndMeeting': { args: undefined; result: LeaveAction };
  }
}

const panel = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingHomeMoreSet', () => import('./MeetingHomeMoreSet'), { ...panel, fromHost: moreFromHost }),
  route('/MeetingInfoContent', () => import('./MeetingInfoContent'), panel),
  route('/EndMeeting', () => import('./EndMeetingContent'), panel),
];
