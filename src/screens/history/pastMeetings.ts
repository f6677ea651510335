import { httpGetMeetingHistory } from '../../api/history';
import type { MeetHistoryModel } from '../../api/records/history';
import { nameOfDay } from '../../core/dates';
import { groupBy } from '../../core/groupBy';
import { themeOrNumber } from '../../core/meetingNumber';
import { PagedList } from '../../core/PagedList';
import type { Section } from '../../ui/lists/sections';

/** A meeting that is over, with the day of its start as people call it. */
export interface PastMeeting extends MeetHistoryModel {
  day: string;
}

/** A time of the service in seconds, 0 when it was not recorded, as `format` writes it. */
export const timeText = (seconds: number | undefined, format: (time: Date) => string) =>
  seconds ? format(new Date(seconds * 1000)) : '未知';

/** All runs of a planned meeting may have the same uuid. */
export const keyOfPast = ({ uuid, start_time }: MeetHistoryModel) => `${uuid} ${start_time}`;

type Terms = Omit<Parameters<typeof httpGetMeetingHistory>[0], 'page'>;

/** The user's past meetings, or those that match, the newest first. */
export const pastMeetings = (terms?: () => Terms) =>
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
