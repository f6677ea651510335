import { route } from '../../core/navigation';

declare module '../../core/navigation' {
  interface Routes {
    /** For the host application: nothing leads there from here. */
    '/HistoryMeetRecordList': object;
    /** Takes the text to search for. */
    '/SearchHistoryMeetRecordList': { args: string };
    /** Takes the meeting's sequence id, its start as the service writes it, and its theme. */
    '/RecordDetail': { args: { seqid?: string; time?: string; theme?: string } };
    /** Takes the path of a video. */
    '/VideoPage': { args: string };
  }
}

export default [
  route('/HistoryMeetRecordList', () => import('./HistoryMeetRecordListPage')),
  route('/SearchHistoryMeetRecordList', () => import('./SearchHistoryMeetRecordListPage')),
  route('/RecordDetail', () => import('./RecordDetailPage')),
  route('/VideoPage', () => import('./VideoPage'), { transition: 'up', isBlack: true }),
];
