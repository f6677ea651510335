/*
 * Serves the past meetings of a user as a history list, a list for recordings, attendance records
 * and summaries. Every route starts from `ownPastMeetings`, so a meeting in which the user took no
 * part is treated as if it didn't exist. The lists are filtered first, then cut into a page, and
 * just the rows of that page are converted into one of two record formats. Single meetings are
 * looked up with `requirePastMeeting`, which returns the stored object, so a change to it is kept.
 */
import * as v from 'valibot';
import { HistoryDetailModel, MeetHistoryModel } from '../../src/api/records/history';
import { MemType } from '../../src/api/records/member';
import { ResultCode } from '../../src/api/resultCodes';
import { count, filter, optionalText, text } from '../input';
import { Refusal } from '../Refusal';
import { dateTime, hasTakenPart } from '../rooms';
import { type ApiRequest, route } from '../router';
import type { Meeting } from '../Store';
import { recordFiles } from './recordings';

/**
 * The defaults are strings because valibot passes them through `count` like a value from the
 * query.
 */
const paging = { pageindex: v.optional(count, '1'), rowcount: v.optional(count, '30') };

/** Returns one page of a list, with the fields that clients need to request the next one. */
function pageOf<Row>(
  rows: Row[],
  { pageindex, rowcount }: { pageindex: number; rowcount: number },
  write: (row: Row) => unknown = (row) => row,
) {
  // Pages count from 1: page 2 with 30 rows covers indices 30 to 59, and 61 rows make 3 pages.
  // Page 0 is treated as the first, and a page past the end has no rows but still the right
  // totals.
  const first = (Math.max(1, pageindex) - 1) * rowcount;
  return {
    data: rows.slice(first, first + rowcount).map(write),
    pageindex,
    rowcount,
    totalelements: rows.length,
    totalpages: Math.ceil(rows.length / rowcount),
  };
}

/**
 * Keeps the order of `store.past`, which therefore decides what is on the first page.
 */
const ownPastMeetings = ({ server, user }: ApiRequest<unknown>) =>
  server.store.past.filter((meeting) => hasTakenPart(meeting, user));

/**
 * Gives the same answer for an unknown id and for a meeting of other people.
 */
function requirePastMeeting(request: ApiRequest<unknown>, uuid: unknown): Meeting {
  const meeting = ownPastMeetings(request).find((one) => one.uuid === uuid);
  if (!meeting) throw new Refusal(ResultCode.noSuchMeeting, '会议记录不存在');
  return meeting;
}

/**
 * A criterion that wasn't sent matches everything. Once there is one, a meeting without the value
 * doesn't match, and upper and lower case count as different.
 */
const contains = (value: string | undefined, searched: unknown) =>
  searched === undefined || !!value?.includes(String(searched));

const attendanceOf = ({ attendance }: Meeting, type: MemType) =>
  attendance.filter(({ mem_type }) => mem_type === type);
/**
 * Counts people, not entries: if one user has two entries and another has one, this gives 2, while
 * the length of `attendanceOf` is 3.
 */
const userCount = (meeting: Meeting, type: MemType) =>
  new Set(attendanceOf(meeting, type).map(({ userid }) => userid)).size;

/**
 * The fields after the spread replace those of the meeting, so `password` and `settings` have to
 * stay below it.
 */
const historyRecord = (meeting: Meeting) =>
  MeetHistoryModel.write({
    ...meeting,
    creator_name: meeting.username,
    password: '',
    settings: JSON.stringify(meeting.settings),
    status: '2',
    is_has_recordinged: Number(meeting.recorded),
    meeting_room_num: userCount(meeting, MemType.meeting),
    meeting_room_times: attendanceOf(meeting, MemType.meeting).length,
    live_room_num: userCount(meeting, MemType.viewer),
    date_desc: dateTime(meeting.start_time).slice(0, 10),
  });

/** Returns a meeting in the format of the recording list, in which all fields are strings. */
const detailRecord = (meeting: Meeting) =>
  HistoryDetailModel.write({
    islisten: '0',
    islock: '0',
    iswaitroom: '0',
    islive: String(Number(userCount(meeting, MemType.viewer) > 0)),
    accid: meeting.accid,
    allnum: String(userCount(meeting, MemType.meeting)),
    confid: meeting.confid,
    confidtype: '1',
    conftype: String(meeting.conf_type),
    createuid: meeting.creator,
    createuname: meeting.username,
    duration: String(meeting.end_time - meeting.start_time),
    starttime: dateTime(meeting.start_time),
    endtime: dateTime(meeting.end_time),
    starttimestamp: String(meeting.start_time),
    isrecord: String(Number(meeting.recorded)),
    seqid: meeting.uuid,
    signinid: meeting.signinid,
    summary: meeting.summary,
    theme: meeting.theme,
  });

export const historyRoutes = [
  route(
    'GET /psc/v1/query/meeting/history',
    { ...paging, theme: v.optional(text), creatorName: v.optional(text), confid: v.optional(text) },
    (request) => {
      const { theme, creatorName, confid } = request.input;
      // All criteria have to match. This happens before paging, so the totals describe the
      // filtered list.
      const found = ownPastMeetings(request).filter(
        (meeting) =>
          contains(meeting.theme, theme) &&
          contains(meeting.username, creatorName) &&
          contains(meeting.confid, confid),
      );
      return pageOf(found, request.input, historyRecord);
    },
  ),

  route('GET /psc/v1/query/meeting/history/member', { filter }, (request) => {
    // Without a type, the participants of the meeting are meant, not the viewers.
    const { conf_uuid, mem_type = MemType.meeting } = request.input.filter;
    const records = attendanceOf(requirePastMeeting(request, conf_uuid), Number(mem_type));
    // Puts all entries on a single page. The minimum of 1 matters for an empty list, where 0 / 0
    // would make `totalpages` NaN; now it is 0.
    return pageOf(records, { pageindex: 1, rowcount: Math.max(1, records.length) });
  }),

  route('GET /mtc/v1/conflogs', { ...paging, filter }, (request) => {
    const { theme, createuname, cloudrecord, seqid } = request.input.filter;
    // Unlike the text criteria, `seqid` has to be equal to the whole id.
    const found = ownPastMeetings(request).filter(
      (meeting) =>
        (!cloudrecord || meeting.recorded) &&
        (!seqid || meeting.uuid === seqid) &&
        contains(meeting.theme, theme) &&
        contains(meeting.username, createuname),
    );
    return pageOf(found, request.input, detailRecord);
  }),

  route('GET /mtc/v1/confreocordlogs', { filter }, (request) => {
    const meeting = requirePastMeeting(request, request.input.filter.confseqid);
    // A meeting without a recording gives an empty list, not an error.
    return { data: meeting.recorded ? recordFiles(meeting) : [] };
  }),

  route('PUT /mtc/v1/confsummarys', { confseqid: text, summary: optionalText }, (request) => {
    const meeting = requirePastMeeting(request, request.input.confseqid);
    // Other participants can find the meeting, so they get a refusal for lack of rights, whereas
    // outsiders have already failed above. `creator` is a string, hence the conversion.
    if (meeting.creator !== String(request.user.id))
      throw new Refusal(ResultCode.denied, '只有会议创建人可以发布纪要');
    // Changes the stored meeting, so the recording list shows the new summary from the next
    // request on.
    meeting.summary = request.input.summary;
  }),
];
