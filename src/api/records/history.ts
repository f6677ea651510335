import { MemberDataModel } from './member';
import {
  boolean,
  displayName,
  fieldsOf,
  integer,
  listOf,
  record,
  type Schema,
  string,
  type TypeOf,
} from './record';

const pageOf = <T>(row: Schema<T>) =>
  record({
    result: integer,
    data: listOf(row),
    ...fieldsOf(integer, 'pageindex', 'rowcount', 'totalelements', 'totalpages'),
  });

/** A past meeting in the list of recordings, in which numbers, times and flags are strings. */
export const HistoryDetailModel = record({
  ...fieldsOf(string, 'accid', 'accname', 'agenda', 'allnum', 'confid', 'confidtype', 'conftype'),
  ...fieldsOf(string, 'createuavatar', 'createuid'),
  createuname: displayName,
  ...fieldsOf(string, 'duration', 'endtime', 'folderid'),
  invitationtxt: string,
  isCommon: boolean,
  ...fieldsOf(string, 'iscalloutgn', 'ischat', 'isdocshare', 'islisten', 'islive', 'islock', 'isoffmasvideo'),
  ...fieldsOf(string, 'isoffmemvideo', 'ispaint', 'isrecord', 'issharelock', 'iswaitroom', 'iswhiteshare'),
  ...fieldsOf(string, 'seqid', 'spnumber', 'starttime', 'starttimestamp', 'theme', 'vlayout', 'signinid'),
  summary: string,
});
export type HistoryDetailModel = TypeOf<typeof HistoryDetailModel>;

export const HistoryResultModel = pageOf(HistoryDetailModel);
export type HistoryResultModel = TypeOf<typeof HistoryResultModel>;

/** A past meeting in the user's history. Times are in seconds since 1970. */
export const MeetHistoryModel = record({
  accid: string,
  capacity: integer,
  confid: string,
  create_time: integer,
  creator: string,
  ...fieldsOf(integer, 'is_has_audio', 'live_capacity', 'meeting_room_num', 'mem_seq'),
  password: string,
  ...fieldsOf(integer, 'schedule_type', 'start_time'),
  ...fieldsOf(string, 'status', 'uuid'),
  ...fieldsOf(integer, 'waiting_room_num', 'conf_seq'),
  creator_name: displayName,
  is_has_recordinged: integer,
  live_password: string,
  meeting_room_times: integer,
  ...fieldsOf(string, 'settings', 'theme'),
  ...fieldsOf(integer, 'conf_type', 'enable_live', 'is_has_shared', 'live_room_num'),
  end_cause: string,
  is_has_video: integer,
  end_code: string,
  end_time: integer,
  date_desc: string,
});
export type MeetHistoryModel = TypeOf<typeof MeetHistoryModel>;

export const MeetingHistoryResultModel = pageOf(MeetHistoryModel);
export type MeetingHistoryResultModel = TypeOf<typeof MeetingHistoryResultModel>;

/** The members of a past meeting. */
export const MeetingHistoryMemberResultModel = pageOf(MemberDataModel);
export type MeetingHistoryMemberResultModel = TypeOf<typeof MeetingHistoryMemberResultModel>;

export const RecordFileModel = record(
  fieldsOf(string, 'confid', 'theme', 'recordbtime', 'filetype', 'filepath'),
);
export type RecordFileModel = TypeOf<typeof RecordFileModel>;
