import { all, integer, name, readableOf, record, required, sparseRecord, type TypeOf, text } from './record';

export enum Role {
  host = 1,
  coHost = 2,
  attendee = 3,
}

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
  ...all(text, 'userid', 'memid'),
  username: name,
  usertel: text,
  ...all(integer, 'mem_type', 'mem_device_type', 'role', 'audio_status', 'audio_type', 'video_status'),
  ...all(integer, 'video_type', 'share_type', 'share_status', 'is_allow_whiteboard_change'),
  /** The service doesn't use its fields yet. */
  share_settings: { read: () => ({}), write: () => ({}) },
  is_handsup: integer,
  handsup_reason: text,
  ...all(integer, 'join_time', 'left_time', 'is_allow_local_recording', 'local_recording_status'),
  ...all(integer, 'is_spotlight', 'spotlight_seq'),
  group_uuid: text,
  is_group: integer,
});
export type MemberDataModel = TypeOf<typeof MemberDataModel>;

/** The members of a meeting. `mem_seq` is the sequence number of the last push message that the list includes. */
export const MemberList = record({
  mem_seq: integer,
  memlist: required(readableOf(MemberDataModel)),
});
export type MemberList = TypeOf<typeof MemberList>;

/** A person who is invited by phone call. */
export const InviteMemberModel = record({ username: name, usertel: text });
export type InviteMemberModel = TypeOf<typeof InviteMemberModel>;

export const Content = record({ msg: text });
export type Content = TypeOf<typeof Content>;

export const ChatDataModel = record({
  msg_to_type: integer,
  sender: text,
  sender_name: name,
  sender_type: integer,
  receiver: text,
  receiver_name: name,
  ...all(integer, 'receiver_type', 'msg_type'),
  content: Content,
});
export type ChatDataModel = TypeOf<typeof ChatDataModel>;

/** A chat message between the viewers of a webinar. */
export const LiveChatModel = record({
  content: text,
  fromusername: name,
  frommemid: text,
  tousername: name,
  ...all(text, 'tomemid', 'tomeetingid'),
});
export type LiveChatModel = TypeOf<typeof LiveChatModel>;
