import {
  displayName,
  fieldsOf,
  integer,
  listOf,
  record,
  required,
  sparseRecord,
  string,
  type TypeOf,
} from './record';

export enum Role {
  host = 1,
  coHost = 2,
  attendee = 3,
}
/** Whether this is the role of a host or co-host. All other numbers have the rights of an attendee. */
export const isLeadingRole = (role: Role | undefined) => role === Role.host || role === Role.coHost;

/** `mem_type`: whether a member is in the meeting, in its waiting room or a viewer of a webinar. */
export enum MemType {
  meeting = 1,
  viewer = 2,
  waiting = 3,
}

/** The target of a move between the meeting and its waiting room. */
export enum Transfer {
  intoMeeting = 1,
  intoWaitingRoom = 2,
}

/** `mem_device_type`: the device with which a member has joined. */
export enum DeviceType {
  application = 1,
  phone = 2,
  phoneWithVideo = 3,
  sip = 4,
  h323 = 5,
}

/** `audio_status` and `video_status`. 0 means that the device was neither on nor off yet. */
export enum DeviceStatus {
  on = 1,
  off = 2,
}

/** A member of a meeting. */
export const MemberDataModel = sparseRecord({
  ...fieldsOf(string, 'userid', 'memid'),
  username: displayName,
  usertel: string,
  ...fieldsOf(integer, 'mem_type', 'mem_device_type', 'role', 'audio_status', 'audio_type', 'video_status'),
  ...fieldsOf(integer, 'video_type', 'share_type', 'share_status', 'is_allow_whiteboard_change'),
  /** Its fields are skipped, because the service doesn't use them yet. */
  share_settings: { read: () => ({}), write: () => ({}) },
  is_handsup: integer,
  handsup_reason: string,
  ...fieldsOf(integer, 'join_time', 'left_time', 'is_allow_local_recording', 'local_recording_status'),
  ...fieldsOf(integer, 'is_spotlight', 'spotlight_seq'),
  group_uuid: string,
  is_group: integer,
});
export type MemberDataModel = TypeOf<typeof MemberDataModel>;

/** The members of a meeting. `mem_seq` is the sequence number of the last push message that the list includes. */
export const MemberList = record({
  mem_seq: integer,
  memlist: required(listOf(MemberDataModel)),
});
export type MemberList = TypeOf<typeof MemberList>;

/** A person who is invited by phone call. */
export const InviteMemberModel = record({ username: displayName, usertel: string });
export type InviteMemberModel = TypeOf<typeof InviteMemberModel>;

export const Content = record({ msg: string });
export type Content = TypeOf<typeof Content>;

export const ChatDataModel = record({
  msg_to_type: integer,
  sender: string,
  sender_name: displayName,
  sender_type: integer,
  receiver: string,
  receiver_name: displayName,
  ...fieldsOf(integer, 'receiver_type', 'msg_type'),
  content: Content,
});
export type ChatDataModel = TypeOf<typeof ChatDataModel>;

/** A chat message between the viewers of a webinar. */
export const LiveChatModel = record({
  content: string,
  fromusername: displayName,
  frommemid: string,
  tousername: displayName,
  ...fieldsOf(string, 'tomemid', 'tomeetingid'),
});
export type LiveChatModel = TypeOf<typeof LiveChatModel>;
