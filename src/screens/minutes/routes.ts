import type { HistoryDetailModel } from '../../api/records/history';
import { route } from '../../core/navigation';

export interface Past {
  /** The record of the past meeting. */
  detailModel: HistoryDetailModel;
  /** The number of attendees. */
  memberCount?: number;
}

/** Only the host app opens these pages. */
declare module '../../core/navigation' {
  interface Routes {
    /** Lets the user write and publish the minutes. */
    '/CreateMeetingSummary': { args: Past };
    '/MeetingSummaryPreview': { args: Past };
  }
}

export default [
  route('/CreateMeetingSummary', () => import('./CreateMeetingSummaryPage'), {
    isForm: true,
    transition: 'up',
  }),
  route('/MeetingSummaryPreview', () => import('./MeetingSummaryPreviewPage')),
];
