import type { LoginDataModel } from '../src/api/records/account';
import type { CreateMeetModel, Settings } from '../src/api/records/meeting';
import type { MemberDataModel } from '../src/api/records/member';

/** `T` with these fields always there. */
type With<T, Key extends keyof T> = T & Required<Pick<T, Key>>;

export interface User
  extends With<Omit<LoginDataModel, 'token' | 'activitytimeout'>, 'id' | 'utel' | 'username' | 'meetingid'> {
  /** MD5 of the password, as clients send it; "" before the first one is set. */
  password: string;
  closed?: boolean;
}

export interface Code {
  code: string;
  until: number;
  wrongTries: number;
  /** Somebody has entered it. */
  proven?: boolean;
}

export enum MemType {
  meeting = 1,
  waiting = 3,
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
  /** Ends the wait for its return. */
  giveUp?: () => void;
}

export interface PushMessage {
  event: string;
  sid: string;
  payload: object;
  seq?: number;
  mem_seq?: number;
  uuid?: string;
}

export interface Meeting
  extends With<
    CreateMeetModel,
    'uuid' | 'confid' | 'theme' | 'password' | 'creator' | 'capacity' | 'conf_seq' | 'start_time'
  > {
  settings: Settings;
  mem_seq: number;
  /** The latest numbered messages, for those who missed some. */
  log: PushMessage[];
  members: Map<string, Member>;
  /** Removed for good. */
  banned: Set<string>;
  /** Runs again at once when it has ended. */
  permanent: boolean;
}

/** Everything the service knows, as plain data. */
export interface World {
  users: Map<number, User>;
  /** By phone number. */
  codes: Map<string, Code>;
  /** Ended sign-ins. */
  signedOut: Set<string>;
  /** Running meetings by uuid. */
  meetings: Map<string, Meeting>;
  /** By memid. */
  presence: Map<string, Presence>;
}
