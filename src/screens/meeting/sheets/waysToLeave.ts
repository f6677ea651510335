import type { LeaveAction } from './routes';

/** Whether a member may end the meeting for everyone, including its groups. */
export const mayEndMeeting = ({ isHost }: { isHost: boolean }) => isHost;

interface Facts {
  isHost: boolean;
  isMainMeeting: boolean;
  /** Whether members of a group may return to the main meeting at any time. */
  mayReturn: boolean;
}

interface LeaveOption {
  title: string;
  action: LeaveAction;
  isRed?: boolean;
}

export function waysToLeave(facts: Facts): LeaveOption[] {
  const { isHost, isMainMeeting, mayReturn } = facts;
  const mayEnd = mayEndMeeting(facts);
  const ways: LeaveOption[] = [{ title: '离开会议', action: 'leaveMeeting' }];
  if (mayEnd && isMainMeeting) ways.push({ title: '结束会议', action: 'endingMeeting', isRed: true });
  if (isMainMeeting) return ways;
  if (mayEnd) ways.push({ title: '结束全部会议', action: 'stopBo' });
  if (isHost || mayReturn) ways.push({ title: '离开讨论组', action: 'leaveBO', isRed: true });
  return ways;
}
