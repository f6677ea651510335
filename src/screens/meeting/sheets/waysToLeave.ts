import type { LeaveAction } from './routes';

/** Who may end a meeting for everybody, and all its groups with it. */
export const mayEndMeeting = ({ isHost }: { isHost: boolean }) => isHost;

interface Facts {
  isHost: boolean;
  isMainMeeting: boolean;
  /** Members of a group may return to the main meeting by themselves. */
  mayReturn: boolean;
}

interface Way {
  title: string;
  action: LeaveAction;
  isRed?: boolean;
}

export function waysToLeave(facts: Facts): Way[] {
  const { isHost, isMainMeeting, mayReturn } = facts;
  const mayEnd = mayEndMeeting(facts);
  const ways: Way[] = [{ title: '离开会议', action: 'leaveMeeting' }];
  if (mayEnd && isMainMeeting) ways.push({ title: '结束会议', action: 'endingMeeting', isRed: true });
  if (isMainMeeting) return ways;
  if (mayEnd) ways.push({ title: '结束全部会议', action: 'stopBo' });
  if (isHost || mayReturn) ways.push({ title: '离开讨论组', action: 'leaveBO', isRed: true });
  return ways;
}
