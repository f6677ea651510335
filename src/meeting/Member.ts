import { DeviceStatus, DeviceType, type MemberDataModel, MemType, Role } from '../api/records/member';
import { signalRecord } from './signalRecord';

/** Somebody of whom nothing is known yet. */
const nobody = {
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
  /** A `ShareType` while they share. */
  share_type: 0,
  /** Viewers may draw on this member's share. */
  is_allow_whiteboard_change: 0,
  is_handsup: 0,
  handsup_reason: '',
  is_spotlight: 0,
  spotlight_seq: 0,
  group_uuid: '',
  /** 1 while they sit in a group; they may belong to another. */
  is_group: 0,
  /** Pinned to the front of the gallery, on this device only. */
  isTop: false,
};
type Known = Partial<typeof nobody>;
const keys = Object.keys(nobody) as (keyof Known)[];

let shares = 0;

/** Somebody in a meeting: one object as long as the person is there. A view that reads its properties follows it. */
export class Member extends signalRecord(nobody) {
  readonly memid: string;
  /** Counts up with every share that starts: the earliest has the smallest number. */
  shareNumber = 0;

  constructor(
    record: MemberDataModel,
    readonly isSelf = false,
  ) {
    super(record);
    this.memid = record.memid ?? '';
    if (record.share_status) this.startsSharing();
  }

  /** The service has told of them, and not only the SFU. */
  get isKnown() {
    return this.record.value.mem_type !== undefined;
  }
  get isMicOpen() {
    return this.audio_status === DeviceStatus.on;
  }
  /** Connected with its sound, and silent. */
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
    return this.role !== Role.attendee;
  }

  startsSharing() {
    this.shareNumber = ++shares;
  }

  /** Takes over a whole record of the service: what it leaves out is as with somebody new. */
  set(record: MemberDataModel) {
    this.#change({ ...record, isTop: this.isTop });
  }

  /** Takes over what is given and keeps the rest. */
  update(change: Known) {
    const given = Object.entries(change).filter(([, value]) => value !== undefined);
    this.#change({ ...this.record.peek(), ...Object.fromEntries(given) });
  }

  #change(after: Known) {
    const before = this.record.peek();
    if (keys.every((key) => after[key] === before[key])) return;
    if (after.share_status && !before.share_status) this.startsSharing();
    this.record.value = after;
  }
}
