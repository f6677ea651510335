import { getMeetingRecordContent, getMeetingRecordHistory, searchHistroyMeeting } from '../../api/recordings';
import type { HistoryDetailModel, HistoryResultModel } from '../../api/records/history';
import { formatToNormal2, fromWire } from '../../core/dates';
import { themeOrNumber } from '../../core/meetingNumber';
import { PagedList } from '../../core/PagedList';
import { ok } from '../../core/result';
import { userDefault } from '../../core/UserDefault';

/** A recorded meeting, with the time of its start. */
export interface Recording extends HistoryDetailModel {
  start: Date | undefined;
}

const read = ({ data }: HistoryResultModel) =>
  data?.map(
    (meeting): Recording => ({
      ...meeting,
      theme: themeOrNumber(meeting),
      start: fromWire(meeting.starttime),
    }),
  );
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

/** Those to listen to come first. */
const KINDS = [
  { kind: 'audio', name: '音频', ending: /\.(mp3|flac|aac|wav|war|m4a)$/i },
  { kind: 'video', name: '视频', ending: /\.(mp4|avi|3gpp?|mov)$/i },
] as const;

export interface RecordedFile {
  kind: 'audio' | 'video';
  name: string;
  path: string;
}

/** What can be played of these files; their endings tell. */
export const playable = (paths: readonly string[]): RecordedFile[] =>
  KINDS.flatMap(({ kind, name, ending }) =>
    paths.filter((path) => ending.test(path)).map((path) => ({ kind, name, path })),
  );

/** The files of a meeting that can be played. */
export const recordedFiles = (seqid: string | undefined) =>
  new PagedList({
    load: async () => (seqid ? getMeetingRecordContent(seqid) : ok([])),
    rowsOf: (files) => playable(files.map(({ filepath = '' }) => filepath)),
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
