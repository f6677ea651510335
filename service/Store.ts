import type { LoginDataModel } from '../src/api/records/account';
import type { MeetingDataModel } from '../src/api/records/hostMeeting';
import type { CreateMeetModel, MeetGroup, Settings } from '../src/api/records/meeting';
import type { MemberDataModel } from '../src/api/records/member';
import type { OrderModel } from '../src/api/records/reservation';
import type { Extends, SignInMembersData } from '../src/api/records/rollCall';
import type { TemplateHttpModel, TemplateModel } from '../src/api/records/template';

/** `T` with these fields always there. */
type With<T, Key extends keyof T> = T & Required<Pick<T, Key>>;

export interface User
  extends With<Omit<LoginDataModel, 'token' | 'activitytimeout'>, 'id' | 'utel' | 'username' | 'meetingid'> {
  /** MD5 of the password, as clients send it; "" before the first one is set. */
  password: string;
  closed?: boolean;
  /** Own values of configuration items, by the item's id. */
  configuration: Map<number, string>;
}

export interface Code {
  code: string;
  until: number;
  /** When a wrong one was tried for this number; a new code forgets none. */
  wrongTries: number[];
  /** By somebody who is signed in, before a step that names no code. */
  checked?: boolean;
}

/** One person in a meeting; keeps its memid through waiting room, groups and reconnection. */
export type Member = Required<MemberDataModel>;

/** What the service alone knows of a member. */
export interface Presence {
  /** The sign-in whose push socket gets this member's events. */
  session: string;
  machine: string;
  /** The SFU has its connection. */
  media: boolean;
  /** Whoever is let in has to come: into the media room, or with a report of its devices. */
  arrived: boolean;
  /** They have said so. */
  hasLeft?: boolean;
  /** Their membership has ended, and goes on once they ask to join as the same member. */
  isSuspended?: boolean;
  /** The host has muted this member, or asked it to speak, since everybody was last muted or not. */
  muted?: boolean;
  /** Muted by the host, and not silent since: perhaps they were cut off and haven't heard. */
  isToBeSilent?: boolean;
  /** Ends the wait for its return. */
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

/** A meeting, or one of its breakout groups: each has its own members and numbers its own events. */
export interface Meeting extends MeetingRecord {
  settings: Settings;
  group: MeetGroup;
  mem_seq: number;
  /** The latest numbered messages, for those who missed some. */
  log: PushMessage[];
  members: Map<string, Member>;
  /** The user ids of those who were removed for good. */
  banned: Set<string>;
  /** Everybody's time in the meeting, once it is over. */
  attendance: Member[];
  recorded: boolean;
  summary: string;
  /** The meeting's sign-in task. */
  signinid: string;
  /** Runs again with these values as soon as it has ended. */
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

export interface SignInTask {
  id: string;
  userid: string;
  /** The meeting in which it was, if that is known. */
  confid: string;
  ctype: number;
  /** Seconds; 0 is without an end. */
  timing: number;
  extends: Extends[];
  /** Milliseconds since 1970. */
  created: number;
  ended: boolean;
  answers: Required<SignInMembersData>;
}

/** A meeting that the host application runs by itself. */
export interface HostMeeting {
  record: MeetingDataModel;
  groups?: TemplateModel;
  /** The user to whom a member id belongs: it was given to them, or they came first with one of the host's engine. */
  owners: Map<string, number>;
  /** Whether their hand is up, by memid. */
  audience: Map<string, boolean>;
}

/** Everything the service knows, as plain data. */
export interface Store {
  users: Map<number, User>;
  /** By phone number. */
  codes: Map<string, Code>;
  /** Ended sign-ins. */
  signedOut: Set<string>;
  /** Running meetings and groups by uuid. */
  meetings: Map<string, Meeting>;
  /** By memid. */
  presence: Map<string, Presence>;
  /** Every occurrence of a series is one, by its id. */
  reservations: Map<string, Reservation>;
  /** What the late lists of the variant `lateLists` still show, the oldest version first. */
  formerReservations: { until: number; reservations: Store['reservations'] }[];
  /** On which days a series has no meeting, since that was cancelled or changed alone; by the id of the series. */
  leftOut: Map<string, string[]>;
  /** Newest first. */
  past: Meeting[];
  signIns: Map<string, SignInTask>;
  templates: TemplateHttpModel[];
  hostMeetings: HostMeeting[];
}
