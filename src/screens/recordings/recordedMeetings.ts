import { getMeetingRecordContent, getMeetingRecordHistory, searchHistroyMeeting } from '../../api/recordings';
import type { HistoryDetailModel, HistoryResultModel } from '../../api/records/history';
import { formatToNormal2, fromWire } from '../../core/dates';
import { PagedList } from '../../core/PagedList';
import { ok } from '../../core/result';
import { userDefault } from '../../core/UserDefault';

/** A recorded meeting, with the time of its start. */
export interface Recording extends HistoryDetailModel {
  start: Date | undefined;
}

const read = ({ data }: HistoryResultModel) =>
  data?.map((meeting): Recording => ({ ...meeting, start: fromWire(meeting.starttime) }));
const keyOf = ({ seqid }: Recording) => seqid;
const userid = () => userDefault.userid.value ?? '';

/** The service sends them all at once. */
export const allRecordings = () =>
  new PagedList({
    load: () => getMeetingRecordHistory(userid()),
    rowsOf: (reply) => read(reply)?.filter(({ isrecord }) => isrecord === '1'),
    pagesOf: () => 1,
    keyOf,
  });

export const recordingsBy = (term: 'theme' | 'createuname', searched: () => string) =>
  new PagedList({
    load: (page) => searchHistroyMeeting({ userid: userid(), page, [term]: searched() }),
    rowsOf: read,
    pagesOf: ({ totalpages }) => totalpages,
    keyOf,
  });

const KINDS = { audio: /\.(mp3|flac|aac|wav|war|m4a)$/i, video: /\.(mp4|avi|3gpp?|mov)$/i };
const kinds = ['audio', 'video'] as const;

export const getFileType = (path: string) => kinds.find((kind) => KINDS[kind].test(path));

/** The files of a meeting that can be played, those to listen to first. */
export const recordedFiles = (seqid: string | undefined) =>
  new PagedList({
    load: async () => (seqid ? getMeetingRecordContent(seqid) : ok([])),
    rowsOf: (files) => {
      const paths = files.map(({ filepath = '' }) => filepath);
      return kinds.flatMap((kind) =>
        paths.filter((path) => getFileType(path) === kind).map((path) => ({ kind, path })),
      );
    },
    pagesOf: () => 1,
    keyOf: ({ path }) => path,
  });

/** 2024/03/05 下午 2:05 */
export function storageTime(start: Date | undefined): string {
  if (!start) return '未知';
  const [date, time = ''] = formatToNormal2(start).split(' ');
  const hour = start.getHours();
  return hour < 12 ? `${date} 上午 ${time}` : `${date} 下午 ${hour % 12 || 12}${time.slice(2)}`;
}
