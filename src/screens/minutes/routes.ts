import type { HistoryDetailModel } from '../../api/records/history';
import { route } from '../../core/navigation';

/** A meeting that is over, and how many people attended it. */
export interface Past {
  detailModel: HistoryDetailModel;
  memberCount?: number;
}

/** Made for the host application. */
declare module '../../core/navigation' {
  interface Routes {
    /** Writes and publishes the minutes. */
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
