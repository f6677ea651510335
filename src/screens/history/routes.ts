import type { MeetHistoryModel } from '../../api/records/history';
import type { MemberDataModel } from '../../api/records/member';
import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    '/HistoryHome': object;
    /** `args` is the search text. */
    '/SearchHistoryHome': { args: string };
    '/HistoryDetail': { args: MeetHistoryModel };
    /** Takes all visits of all attendees. */
    '/HistoryMeetMemberList': { args: { userList: readonly MemberDataModel[] } };
  }
}

export default [
  route('/HistoryHome', () => import('./HistoryHome')),
  route('/SearchHistoryHome', () => import('./SearchHistoryHome')),
  route('/HistoryDetail', () => import('./HistoryDetailPage')),
  route('/HistoryMeetMemberList', () => import('./HistoryMeetMemberList')),
];
