import { MemberDataModel } from './member';
import { all, integer, type Kind, listOf, name, record, type TypeOf, text, truth } from './record';

const pageOf = <T>(row: Kind<T>) =>
  record({
    result: integer,
    data: listOf(row),
    ...all(integer, 'pageindex', 'rowcount', 'totalelements', 'totalpages'),
  });

/** A past meeting in the list of recordings, in which numbers, times and flags are strings. */
export const HistoryDetailModel = record({
  ...all(text, 'accid', 'accname', 'agenda', 'allnum', 'confid', 'confidtype', 'conftype'),
  ...all(text, 'createuavatar', 'createuid'),
  createuname: name,
  ...all(text, 'duration', 'endtime', 'folderid'),
  invitationtxt: text,
  isCommon: truth,
  ...all(text, 'iscalloutgn', 'ischat', 'isdocshare', 'islisten', 'islive', 'islock', 'isoffmasvideo'),
  ...all(text, 'isoffmemvideo', 'ispaint', 'isrecord', 'issharelock', 'iswaitroom', 'iswhiteshare'),
  ...all(text, 'seqid', 'spnumber', 'starttime', 'starttimestamp', 'theme', 'vlayout', 'signinid'),
  summary: text,
});
export type HistoryDetailModel = TypeOf<typeof HistoryDetailModel>;

export const HistoryResultModel = pageOf(HistoryDetailModel);
export type HistoryResultModel = TypeOf<typeof HistoryResultModel>;

/** A past meeting in the user's history. Times are in seconds since 1970. */
export const MeetHistoryModel = record({
  accid: text,
  capacity: integer,
  confid: text,
  create_time: integer,
  creator: text,
  ...all(integer, 'is_has_audio', 'live_capacity', 'meeting_room_num', 'mem_seq'),
  password: text,
  ...all(integer, 'schedule_type', 'start_time'),
  ...all(text, 'status', 'uuid'),
  ...all(integer, 'waiting_room_num', 'conf_seq'),
  creator_name: name,
  is_has_recordinged: integer,
  live_password: text,
  meeting_room_times: integer,
  ...all(text, 'settings', 'theme'),
  ...all(integer, 'conf_type', 'enable_live', 'is_has_shared', 'live_room_num'),
  end_cause: text,
  is_has_video: integer,
  end_code: text,
  end_time: integer,
  date_desc: text,
});
export type MeetHistoryModel = TypeOf<typeof MeetHistoryModel>;

export const MeetingHistoryResultModel = pageOf(MeetHistoryModel);
export type MeetingHistoryResultModel = TypeOf<typeof MeetingHistoryResultModel>;

/** The members of a past meeting. */
export const MeetingHistoryMemberResultModel = pageOf(MemberDataModel);
export type MeetingHistoryMemberResultModel = TypeOf<typeof MeetingHistoryMemberResultModel>;

export const RecordFileModel = record(all(text, 'confid', 'theme', 'recordbtime', 'filetype', 'filepath'));
export type RecordFileModel = TypeOf<typeof RecordFileModel>;
