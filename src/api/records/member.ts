import { all, integer, name, readableOf, record, required, sparseRecord, type TypeOf, text } from './record';

export enum Role {
  host = 1,
  coHost = 2,
  attendee = 3,
}

/** Where somebody is: `mem_type`. */
export enum MemType {
  meeting = 1,
  /** Of a webinar. */
  viewer = 2,
  waiting = 3,
}

/** Where members are moved to. */
export enum Transfer {
  intoMeeting = 1,
  intoWaitingRoom = 2,
}

/** What somebody takes part with: `mem_device_type`. */
export enum DeviceType {
  application = 1,
  phone = 2,
  phoneWithVideo = 3,
  sip = 4,
  h323 = 5,
}

/** Whether a microphone or a camera is on: `audio_status`, `video_status`. 0 is neither so far. */
export enum DeviceStatus {
  on = 1,
  off = 2,
}

/** One participant of a meeting as the service knows it. */
export const MemberDataModel = sparseRecord({
  ...all(text, 'userid', 'memid'),
  username: name,
  usertel: text,
  ...all(integer, 'mem_type', 'mem_device_type', 'role', 'audio_status', 'audio_type', 'video_status'),
  ...all(integer, 'video_type', 'share_type', 'share_status', 'is_allow_whiteboard_change'),
  /** Without content so far. */
  share_settings: { read: () => ({}), write: () => ({}) },
  is_handsup: integer,
  handsup_reason: text,
  ...all(integer, 'join_time', 'left_time', 'is_allow_local_recording', 'local_recording_status'),
  ...all(integer, 'is_spotlight', 'spotlight_seq'),
  group_uuid: text,
  is_group: integer,
});
export type MemberDataModel = TypeOf<typeof MemberDataModel>;

/** Everyone in a meeting, with the number of the last push message that this list includes. */
export const MemberList = record({
  mem_seq: integer,
  memlist: required(readableOf(MemberDataModel)),
});
export type MemberList = TypeOf<typeof MemberList>;

/** Somebody to call by phone. */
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

/** A message among the audience of a webinar. */
export const LiveChatModel = record({
  content: text,
  fromusername: name,
  frommemid: text,
  tousername: name,
  ...all(text, 'tomemid', 'tomeetingid'),
});
export type LiveChatModel = TypeOf<typeof LiveChatModel>;
