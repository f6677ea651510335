import type { LeaveAction } from './routes';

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

export function waysToLeave({ isHost, isMainMeeting, mayReturn }: Facts): Way[] {
  const ways: Way[] = [{ title: '离开会议', action: 'leaveMeeting' }];
  if (isHost && isMainMeeting) ways.push({ title: '结束会议', action: 'endingMeeting', isRed: true });
  if (isMainMeeting) return ways;
  if (isHost) ways.push({ title: '结束全部会议', action: 'stopBo' });
  if (isHost || mayReturn) ways.push({ title: '离开讨论组', action: 'leaveBO', isRed: true });
  return ways;
}
