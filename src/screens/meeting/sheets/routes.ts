import { type ReadonlySignal, signal } from '@preact/signals';
import type { Role } from '../../../api/records/member';
import { isObject } from '../../../api/records/record';
import { route } from '../../../core/navigation';
import type { MoreAction } from '../../../host/protocol';

/** What the more sheet is told, by the room or the host; what is left out is as the running meeting has it. */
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

/** Leaves the meeting, ends it, ends it with all its groups, or returns from a group. */
export type LeaveAction = 'leaveMeeting' | 'endingMeeting' | 'stopBo' | 'leaveBO';

declare module '../../../core/navigation' {
  interface Routes {
    '/MeetingHomeMoreSet': { args: MoreArguments | undefined; result: MoreAction };
    '/MeetingInfoContent': { args: undefined; result: 'statistics' };
    '/EndMeeting': { args: undefined; result: LeaveAction };
  }
}

const look = { transition: 'panel', overlay: true } as const;

export default [
  route('/MeetingHomeMoreSet', () => import('./MeetingHomeMoreSet'), { ...look, fromHost: moreFromHost }),
  route('/MeetingInfoContent', () => import('./MeetingInfoContent'), look),
  route('/EndMeeting', () => import('./EndMeetingContent'), look),
];
