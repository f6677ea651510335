import {
  DeviceStatus,
  DeviceType,
  isLeadingRole,
  type MemberDataModel,
  MemType,
  Role,
} from '../api/records/member';
import { signalRecord } from './signalRecord';

/** The values of fields that the service has not sent. */
const defaults = {
  userid: '',
  username: '成员',
  usertel: '',
  mem_type: MemType.meeting,
  mem_device_type: DeviceType.application,
  role: Role.attendee as Role,
  /** In seconds since 1970. */
  join_time: 0,
  audio_status: 0,
  audio_type: 0,
  video_status: 0,
  video_type: 0,
  share_status: 0,
  /** A `ShareType` while the member is sharing. */
  share_type: 0,
  /** 1 if viewers may draw on this member's share. */
  is_allow_whiteboard_change: 0,
  is_handsup: 0,
  handsup_reason: '',
  is_spotlight: 0,
  spotlight_seq: 0,
  group_uuid: '',
  /** 1 while the member is in a group, which may differ from `group_uuid`. */
  is_group: 0,
  /** Pinned to the front of the gallery, on this device only. */
  isTop: false,
};
type MemberFields = Partial<typeof defaults>;
const keys = Object.keys(defaults) as (keyof MemberFields)[];

let shareCount = 0;

/** A member of the meeting. The object stays the same while they are there. Its fields are signals. */
export class Member extends signalRecord(defaults) {
  readonly memid: string;
  /** Increases with each share that starts, so the earliest has the smallest number. */
  shareNumber = 0;

  constructor(
    record: MemberDataModel,
    readonly isSelf = false,
  ) {
    super(record);
    this.memid = record.memid ?? '';
    if (record.share_status) this.startsSharing();
  }

  /** Whether the service has sent a record of them. Otherwise only the SFU has announced them. */
  get isKnown() {
    return this.record.value.mem_type !== undefined;
  }
  get isMicOpen() {
    return this.audio_status === DeviceStatus.on;
  }
  /** Connected to audio, but muted. */
  get isMuted() {
    return this.audio_status > DeviceStatus.on;
  }
  get isCameraOpen() {
    return this.video_status === DeviceStatus.on;
  }
  get isHandUp() {
    return this.is_handsup === 1;
  }
  get isHost() {
    return this.role === Role.host;
  }
  get isCoHost() {
    return this.role === Role.coHost;
  }
  /** Host or co-host. */
  get isLeading() {
    return isLeadingRole(this.role);
  }

  startsSharing() {
    this.shareNumber = ++shareCount;
  }

  /** Applies a complete record. Missing fields get their default values. */
  set(record: MemberDataModel) {
    this.#change({ ...record, isTop: this.isTop });
  }

  /** Applies changed fields and keeps the others. */
  update(change: MemberFields) {
    const given = Object.entries(change).filter(([, value]) => value !== undefined);
    this.#change({ ...this.record.peek(), ...Object.fromEntries(given) });
  }

  #change(after: MemberFields) {
    const before = this.record.peek();
    if (keys.every((key) => after[key] === before[key])) return;
    if (after.share_status && !before.share_status) this.startsSharing();
    this.record.value = after;
  }
}
