import { operation } from './operation';
import { HistoryResultModel, RecordFileModel } from './records/history';
import { allItems } from './reply';
import { get, put } from './transport';

const RECORDED = { dataset: 'row', details: 'all', cloudrecord: '1' };

/** Loads the user's recorded meetings. */
export const getMeetingRecordHistory = operation(
  (userid: string) =>
    get('/mtc/v1/conflogs', {
      filter: JSON.stringify({ and: [{ ...RECORDED, userid }] }),
      rowcount: '500',
      fields: 'theme,starttime,confid,endtime,seqid,isrecord,folderid',
    }),
  { read: HistoryResultModel.read },
);

/** Loads one page of the recorded meetings that match the search. */
export const searchHistoryMeeting = operation(
  ({ userid, page, ...terms }: { userid: string; page: number; theme?: string; createuname?: string }) =>
    get('/mtc/v1/conflogs', {
      filter: JSON.stringify({ and: [{ ...RECORDED, userid, ...terms }] }),
      pageindex: page,
      rowcount: '30',
    }),
  { read: HistoryResultModel.read },
);

/** Loads a past meeting. The service may return others as well. */
export const getPastMeeting = operation(
  ({ userid, seqid }: { userid: string; seqid: string }) =>
    get('/mtc/v1/conflogs', {
      filter: JSON.stringify({ and: [{ dataset: 'row', userid, details: 'all', seqid }] }),
    }),
  { read: HistoryResultModel.read },
);

/** Loads the list of a meeting's recorded files. */
export const getMeetingRecordContent = operation(
  (confseqid: string) =>
    get('/mtc/v1/confreocordlogs', {
      filter: JSON.stringify({ and: [{ confseqid, dataset: 'row' }] }),
      pageindex: '1',
      rowcount: '1000',
    }),
  { read: allItems(RecordFileModel) },
);

/** Publishes the minutes of a meeting. */
export const createMeetSummary = operation(
  ({
    confseqid,
    content,
    publisher,
    number,
  }: {
    confseqid: string;
    content: string;
    publisher: string;
    number: string;
  }) => put('/mtc/v1/confsummarys', { confseqid, summary: JSON.stringify({ content, publisher, number }) }),
);
