import { httpGetMeetingHistory } from '../../api/history';
import type { MeetHistoryModel } from '../../api/records/history';
import { nameOfDay } from '../../core/dates';
import { groupBy } from '../../core/groupBy';
import { themeOrNumber } from '../../core/meetingNumber';
import { PagedList } from '../../core/PagedList';
import type { Section } from '../../ui/lists/sections';

export interface PastMeeting extends MeetHistoryModel {
  /** The day of its start: 今天, 昨天 or a date. */
  day: string;
}

/** Formats a time in seconds. Returns 未知 if the service has recorded 0, or a number that is no date. */
export function timeText(seconds: number | undefined, format: (time: Date) => string): string {
  const time = new Date((seconds || Number.NaN) * 1000);
  return Number.isNaN(time.getTime()) ? '未知' : format(time);
}

/** The `uuid` isn't enough, because the service may use the same one each time that a scheduled meeting is held. */
export const keyOfPast = ({ uuid, confid, start_time }: MeetHistoryModel) =>
  `${uuid} ${confid} ${start_time}`;

type SearchTerms = Omit<Parameters<typeof httpGetMeetingHistory>[0], 'page'>;

/** The user's past meetings, newest first: all of them, or those that match the search terms. */
export const pastMeetings = (terms?: () => SearchTerms) =>
  new PagedList({
    load: (page) => httpGetMeetingHistory({ page, ...terms?.() }),
    rowsOf: ({ data }) =>
      data?.map(
        (meeting): PastMeeting => ({
          ...meeting,
          theme: themeOrNumber(meeting),
          day: timeText(meeting.start_time, nameOfDay),
        }),
      ),
    pagesOf: ({ totalpages }) => totalpages,
    keyOf: keyOfPast,
  });

export const byDay = (meetings: readonly PastMeeting[]): Section<PastMeeting>[] =>
  [...groupBy(meetings, ({ day }) => day)].map(([title, items]) => ({ title, items }));
