import { MemberDataModel } from './member';
import {
  anyArray,
  displayName,
  fieldsOf,
  integer,
  listOf,
  record,
  sparseRecord,
  string,
  type TypeOf,
} from './record';

/** `chat_priviledge_type`: to whom attendees may send chat messages. */
export enum MeetChatSetType {
  /** To everyone and to single members. */
  allPrivateChat = 1,
  /** Only to everyone. */
  allMember = 2,
  hostOrSpeaker = 3,
  none = 4,
}

/** `conf_type`. */
export enum ConferenceType {
  video = 1,
  audio = 2,
  webinar = 4,
  /** A breakout group, which the service treats as a meeting. */
  group = 5,
}

const CONFERENCE_NAMES: { [conf_type: number]: string } = {
  [ConferenceType.audio]: '音频会议',
  [ConferenceType.webinar]: '网络研讨会',
};
export const conferenceName = (conf_type = 0) => CONFERENCE_NAMES[conf_type] ?? '视频会议';

/** `share_priviledge_type`: who may share. */
export enum SharePrivilege {
  free = 0,
  onlyHost = 1,
  /** Everyone may share, but only the host may replace a running share. */
  hostTakesOver = 2,
  allTakeOver = 3,
}

/** `is_allow_join_before_host`: whether members can join while the host isn't in the meeting. */
export enum JoinBeforeHost {
  refused = 0,
  allowed = 1,
  /** Allowed, without a message to wait for the host. */
  allowedQuietly = 2,
}

/** `cloud_recording_status`. */
export enum RecordingState {
  off = 0,
  on = 1,
  paused = 2,
}

/** An action of the cloud recording. */
export enum CloudRecord {
  start = 1,
  pause = 2,
  resume = 3,
  stop = 4,
}

/** The settings of a meeting. Fields that begin with `is_` are 1 for on and 0 for off. */
export const Settings = sparseRecord({
  ...fieldsOf(integer, 'participant_join_mute_type', 'is_open_participant_video_when_join'),
  ...fieldsOf(integer, 'is_allow_unmute_self', 'is_allow_open_video_self', 'is_mute_all'),
  ...fieldsOf(integer, 'is_allow_join_before_host', 'is_enable_waiting_room', 'share_priviledge_type'),
  ...fieldsOf(integer, 'chat_priviledge_type', 'is_lock', 'local_recording_priviledge_type'),
  ...fieldsOf(integer, 'is_allow_rename_self', 'is_allow_kickout_rejoin', 'cloud_recording_mode'),
  ...fieldsOf(integer, 'is_cloud_recording_audio', 'is_allow_whiteboard_change', 'is_allow_group_meeting'),
  ...fieldsOf(integer, 'is_allow_group_return', 'is_allow_group_select', 'is_allow_group_auto_join'),
  ...fieldsOf(integer, 'water_mark_mode', 'water_mark_alpha'),
  water_mark_option: anyArray,
});
export type Settings = TypeOf<typeof Settings>;

export const MeetGroupInfo = sparseRecord({ uuid: string, name: displayName });
export type MeetGroupInfo = TypeOf<typeof MeetGroupInfo>;

export enum GroupState {
  none = 0,
  ended = 1,
  created = 2,
  running = 3,
}

/** An action on all breakout groups. */
export enum GroupAction {
  end = 1,
  create = 2,
  start = 3,
  createAndStart = 4,
}

export enum GroupMode {
  automatic = 1,
  byHost = 2,
  free = 3,
}

/** The breakout groups of a meeting. */
export const MeetGroup = sparseRecord({
  ...fieldsOf(integer, 'state', 'mode', 'start_time'),
  /** The main meeting. */
  master_uuid: string,
  group_list_info: listOf(MeetGroupInfo),
});
export type MeetGroup = TypeOf<typeof MeetGroup>;

/** A meeting. Times are in seconds since 1970. */
export const CreateMeetModel = sparseRecord({
  schedule_type: integer,
  ...fieldsOf(string, 'uuid', 'accid', 'confid'),
  theme: displayName,
  ...fieldsOf(integer, 'conf_type', 'create_time', 'start_time', 'end_time'),
  password: string,
  enable_live: integer,
  live_password: string,
  settings: Settings,
  group: MeetGroup,
  ...fieldsOf(string, 'userdevice', 'version', 'username', 'usertel'),
  ...fieldsOf(integer, 'status', 'capacity', 'live_capacity'),
  creator: string,
  /** The sequence number of the last push message that this record includes. */
  conf_seq: integer,
  ...fieldsOf(string, 'errmsg', 'share_text', 'hasFocus'),
  ...fieldsOf(integer, 'cloud_recording_status', 'local_recording_num'),
});
export type CreateMeetModel = TypeOf<typeof CreateMeetModel>;

export enum JoinType {
  join = 0,
  create = 1,
  waitingRoom = 2,
}

/** How to connect to the SFU. If `is_audio_off` or `is_video_off` isn't 0, the microphone or the camera stays off. */
export const JoinParam = record({
  ...fieldsOf(integer, 'join_type', 'is_audio_off', 'is_video_off'),
  ...fieldsOf(string, 'zone_url', 'live_url'),
});
export type JoinParam = TypeOf<typeof JoinParam>;

/** The response to a request that joins, creates or starts a meeting. */
export const CreateMeetSucModel = record({
  conf: CreateMeetModel,
  mem: MemberDataModel,
  join_param: JoinParam,
  ...fieldsOf(string, 'token', 'confid'),
});
export type CreateMeetSucModel = TypeOf<typeof CreateMeetSucModel>;
