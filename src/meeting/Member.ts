import { type MemberDataModel, Role } from '../api/records/member';
import { live } from './live';

/** What a member does, as 1 or 0, and what else the service tells of it. */
const told = {
  userid: '',
  username: '',
  usertel: '',
  mem_type: 1,
  /** 1 this application, 2 phone, 3 phone with video, 4 SIP, 5 H.323. */
  mem_device_type: 1,
  role: Role.attendee as Role,
  audio_status: 0,
  audio_type: 0,
  video_status: 0,
  video_type: 0,
  share_status: 0,
  /** 2 the screen, 3 pictures, as of the whiteboard. */
  share_type: 0,
  /** Viewers may draw on this member's share. */
  is_allow_whiteboard_change: 0,
  is_handsup: 0,
  handsup_reason: '',
  is_spotlight: 0,
  spotlight_seq: 0,
  group_uuid: '',
};

let shares = 0;

/**
 * Somebody in a meeting. The object stays the same as long as the person is there; a view that reads one of its
 * properties follows just that one.
 */
export class Member extends live({
  ...told,
  /** Pinned to the front of the gallery, on this device only. */
  isTop: false,
}) {
  readonly memid: string;
  /** Counts up with every share that starts: the earliest has the smallest number. */
  shareNumber = 0;

  constructor(
    record: MemberDataModel,
    readonly isSelf = false,
  ) {
    super();
    this.memid = record.memid ?? '';
    this.update(record);
  }

  /** Takes over a whole record: what it leaves out is as with somebody new. */
  set(record: MemberDataModel) {
    this.update({ ...told, ...record });
  }

  /** Takes over what the record holds and keeps the rest. */
  update(record: MemberDataModel) {
    if (record.share_status && !this.share_status) this.shareNumber = ++shares;
    for (const [key, value] of Object.entries(record)) {
      if (key in told && value !== undefined) Object.assign(this, { [key]: value });
    }
  }
}
