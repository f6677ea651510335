import type { LoginDataModel } from '../src/api/records/account';
import type { MeetingDataModel } from '../src/api/records/hostMeeting';
import type { CreateMeetModel, MeetGroup, Settings } from '../src/api/records/meeting';
import type { MemberDataModel } from '../src/api/records/member';
import type { OrderModel } from '../src/api/records/reservation';
import type { Extends, SignInMembersData } from '../src/api/records/rollCall';
import type { TemplateHttpModel, TemplateModel } from '../src/api/records/template';

/** `T` with these fields required. */
type With<T, Key extends keyof T> = T & Required<Pick<T, Key>>;

export interface User
  extends With<Omit<LoginDataModel, 'token' | 'activitytimeout'>, 'id' | 'utel' | 'username' | 'meetingid'> {
  /** The MD5 hash of the password, which clients send. Empty until the user sets a password. */
  password: string;
  closed?: boolean;
  /** The user's values of configuration items, by the id of the item. */
  configuration: Map<number, string>;
}

export interface Code {
  code: string;
  until: number;
  /** A signed-in user has verified the code, so that the next request needs none. */
  checked?: boolean;
}

/** A member of a meeting. They keep their `memid` in the waiting room, in groups and when they reconnect. */
export type Member = Required<MemberDataModel>;

/** What the service knows about a member and doesn't send to clients. */
export interface Presence {
  /** The session whose push connections get this member's messages. */
  session: string;
  machine: string;
  /** The member is connected to the SFU. */
  media: boolean;
  /** The client of an admitted member has joined the media room, or reported its devices. */
  arrived: boolean;
  /** The `mem_type` in the latest "join" on the push connection. */
  reportedType?: number;
  /** The client has sent "leave" on the push connection. */
  hasLeft?: boolean;
  /** The member has left, but may join again as the same member. */
  isSuspended?: boolean;
  /**
   * `true` if the host has muted this member since "mute all" last changed, `false` if the host has asked them to
   * speak, and otherwise `undefined`.
   */
  muted?: boolean;
  /** The host has muted the member, but the microphone is still on, for example because the client is offline. */
  isMutePending?: boolean;
  /** Cancels the removal of the member, which is scheduled while their client is offline. */
  cancelRemoval?: () => void;
}

export interface PushMessage {
  event: string;
  sid: string;
  payload: object;
  seq?: number;
  mem_seq?: number;
  uuid?: string;
}

type MeetingRecord = With<
  CreateMeetModel,
  | 'uuid'
  | 'confid'
  | 'theme'
  | 'password'
  | 'creator'
  | 'username'
  | 'capacity'
  | 'start_time'
  | 'end_time'
  | 'conf_seq'
>;

/** A meeting or a breakout group. Each has its own members, and numbers its own push messages. */
export interface Meeting extends MeetingRecord {
  settings: Settings;
  group: MeetGroup;
  mem_seq: number;
  /** The latest push messages with a sequence number, for clients that missed some. */
  log: PushMessage[];
  members: Map<string, Member>;
  /** The ids of users who were removed and may not join again. */
  banned: Set<string>;
  /** One record for each time that a member was in the meeting. */
  attendance: Member[];
  recorded: boolean;
  summary: string;
  /** The id of the meeting's roll call. */
  signinid: string;
  /** The values with which the meeting starts again as soon as it has ended. */
  restartWith?: Partial<Meeting>;
}

export type Reservation = With<
  OrderModel,
  | 'reserve_id'
  | 'operator'
  | 'theme'
  | 'start_time'
  | 'duration'
  | 'password'
  | 'confid'
  | 'uuid'
  | 'settings'
  | 'cycle_id'
>;

/** A form with which the host checks who is there. Users sign in by filling it in. */
export interface RollCall {
  id: string;
  userid: string;
  /** The number of the meeting, if it is known. */
  confid: string;
  ctype: number;
  /** How long users can sign in, in seconds. 0 is unlimited. */
  timing: number;
  extends: Extends[];
  /** Milliseconds since 1970. */
  created: number;
  ended: boolean;
  answers: Required<SignInMembersData>;
}

/** A meeting that the host app runs with its own media engine. */
export interface HostMeeting {
  record: MeetingDataModel;
  groups?: TemplateModel;
  /** The user of each `memid`. The service has assigned it, or the user was the first to send it. */
  owners: Map<string, number>;
  /** The viewers of a webinar by memid, and whether their hand is up. */
  audience: Map<string, boolean>;
}

/** The data of the service. */
export interface Store {
  users: Map<number, User>;
  /** By phone number. */
  codes: Map<string, Code>;
  /** When users have sent wrong codes, for all phone numbers together. */
  wrongCodeTimes: number[];
  /** The sessions that have ended. */
  signedOut: Set<string>;
  /** Running meetings and groups by uuid. */
  meetings: Map<string, Meeting>;
  /** By memid. */
  presence: Map<string, Presence>;
  /** Scheduled meetings by `reserve_id`. Each meeting of a series has its own. */
  reservations: Map<string, Reservation>;
  /** Older versions of `reservations`, which the variant `lateLists` still returns. The oldest is first. */
  formerReservations: { until: number; reservations: Store['reservations'] }[];
  /** The days on which a series has no meeting, because it was cancelled or rescheduled, by the id of the series. */
  excludedDays: Map<string, string[]>;
  /** Meetings that are over, the newest first. */
  past: Meeting[];
  rollCalls: Map<string, RollCall>;
  templates: TemplateHttpModel[];
  hostMeetings: HostMeeting[];
}
