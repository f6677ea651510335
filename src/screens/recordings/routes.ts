import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    /** Only the host app opens this page. */
    '/HistoryMeetRecordList': object;
    /** `args` is the search text. */
    '/SearchHistoryMeetRecordList': { args: string };
    /** `time` is the start of the meeting, as the service writes it. */
    '/RecordDetail': { args: { seqid?: string; time?: string; theme?: string } };
    /** `args` is the path of the video file. */
    '/VideoPage': { args: string };
  }
}

export default [
  route('/HistoryMeetRecordList', () => import('./HistoryMeetRecordListPage')),
  route('/SearchHistoryMeetRecordList', () => import('./SearchHistoryMeetRecordListPage')),
  route('/RecordDetail', () => import('./RecordDetailPage')),
  route('/VideoPage', () => import('./VideoPage'), { transition: 'up', isBlack: true }),
];
