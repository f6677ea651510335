import { getMeetingRecordContent, getMeetingRecordHistory, searchHistoryMeeting } from '../../api/recordings';
import type { HistoryDetailModel, HistoryResultModel } from '../../api/records/history';
import { formatToNormal2, fromWire } from '../../core/dates';
import { themeOrNumber } from '../../core/meetingNumber';
import { PagedList } from '../../core/PagedList';
import { ok } from '../../core/result';
import { userDefault } from '../../core/UserDefault';

export interface RecordedMeeting extends HistoryDetailModel {
  start: Date | undefined;
}

const meetingsIn = ({ data }: HistoryResultModel) =>
  data?.map(
    (meeting): RecordedMeeting => ({
      ...meeting,
      theme: themeOrNumber(meeting),
      start: fromWire(meeting.starttime),
    }),
  );
const keyOf = ({ seqid }: RecordedMeeting) => seqid;
const userid = () => userDefault.userid.value ?? '';

/** All recorded meetings of the user, on one page. */
export const allRecordings = () =>
  new PagedList({
    load: () => getMeetingRecordHistory(userid()),
    rowsOf: (reply) => meetingsIn(reply)?.filter(({ isrecord }) => isrecord === '1'),
    pagesOf: () => 1,
    keyOf,
  });

export const recordingsBy = (term: 'theme' | 'createuname', searched: () => string) =>
  new PagedList({
    load: (page) => searchHistoryMeeting({ userid: userid(), page, [term]: searched() }),
    rowsOf: meetingsIn,
    pagesOf: ({ totalpages }) => totalpages,
    keyOf,
  });

/** Audio files are listed first. */
const KINDS = [
  { kind: 'audio', name: '音频', extension: /\.(mp3|flac|aac|wav|war|m4a)$/i },
  { kind: 'video', name: '视频', extension: /\.(mp4|avi|3gpp?|mov)$/i },
] as const;

export interface RecordedFile {
  kind: 'audio' | 'video';
  name: string;
  path: string;
}

/** The files with a known extension, with their kind. */
export const playable = (paths: readonly string[]): RecordedFile[] =>
  KINDS.flatMap(({ kind, name, extension }) =>
    paths.filter((path) => extension.test(path)).map((path) => ({ kind, name, path })),
  );

/** The files of a meeting that can be played. */
export const recordedFiles = (seqid: string | undefined) =>
  new PagedList({
    load: async () => (seqid ? getMeetingRecordContent(seqid) : ok([])),
    rowsOf: (files) => playable(files.map(({ filepath = '' }) => filepath)),
    pagesOf: () => 1,
    keyOf: ({ path }) => path,
  });

/** Formats the start of a meeting, for example 2024/03/05 下午 2:05. */
export function storageTime(start: Date | undefined): string {
  if (!start) return '未知';
  const [date, time = ''] = formatToNormal2(start).split(' ');
  const hour = start.getHours();
  return hour < 12 ? `${date} 上午 ${time}` : `${date} 下午 ${hour % 12 || 12}${time.slice(2)}`;
}
