import { useComputed } from '@preact/signals';
import {
  Focus,
  Hand,
  HeadphoneOff,
  Menu,
  Mic,
  MicOff,
  Phone,
  Pin,
  Smartphone,
  Video,
  VideoOff,
} from 'lucide';
import type { ComponentChildren } from 'preact';
import { DeviceType } from '../../../api/records/member';
import type { Invitee } from '../../../meeting/Invitations';
import type { Member } from '../../../meeting/Member';
import type { Members } from '../../../meeting/Members';
import { Unseen } from '../../../ui/focus/Unseen';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { Icon, type IconNode } from '../../../ui/small/Icon';
import { DeviceAvatar, LeaderAvatar, MemberAvatar } from './MemberAvatar';
import styles from './MemberRows.module.css';
import { nameSuffix } from './nameSuffix';
import type { WaitingRows } from './WaitingRows';

/** What a list is told of these rows. */
export const MEMBER_ROWS = { rowHeight: 60, lineFrom: 76 };

interface SignProps {
  icon: IconNode;
  label: string;
}
export const Sign = ({ icon, label }: SignProps) => (
  <span role="img" aria-label={label} class={styles.sign}>
    <Icon icon={icon} />
  </span>
);

const HAND = { icon: Hand, label: '已举手' };
const MUTED = { icon: MicOff, label: '已静音' };
/** By `audio_status`. */
const SOUND = [{ icon: HeadphoneOff, label: '未接入音频' }, { icon: Mic, label: '麦克风已开' }, MUTED, MUTED];

interface Pressed {
  member: Member;
  onPress: (member: Member) => void;
}

/** Somebody of whom no more is told than what the children add. */
const Plain = ({ member, onPress, children }: Pressed & { children?: ComponentChildren }) => (
  <button type="button" class={styles.row} onClick={() => onPress(member)}>
    <MemberAvatar member={member} />
    <span class={styles.name}>{member.username}</span>
    {children}
  </button>
);

interface InMeeting extends Pressed {
  members: Members;
  /** What people search for. */
  mark?: string;
  /** The row can be dragged to another place. */
  isMovable?: boolean;
}

/** Framed while the main view is locked to the member. A long name gives way to what stands behind it. */
function Listed(row: InMeeting & { avatar: ComponentChildren; children: ComponentChildren }) {
  const { members, member, onPress, mark = '', isMovable, avatar, children } = row;
  const isLocked = useComputed(() => members.lockedMemid.value === member.memid);
  return (
    <button
      type="button"
      class={`${styles.row} ${isLocked.value ? styles.locked : ''}`}
      onClick={() => onPress(member)}
    >
      {avatar}
      <span class={styles.title}>
        <span class={styles.name}>
          <MarkedText text={member.username} mark={mark} each />
        </span>
        {nameSuffix(member)}
      </span>
      {children}
      {isMovable && <Icon icon={Menu} class={styles.grip} />}
    </button>
  );
}

export const MeetingMemberCell = (row: InMeeting) => {
  const { isHandUp, isTop, is_spotlight, isCameraOpen, audio_status } = row.member;
  const sound = SOUND[audio_status];
  return (
    <Listed {...row} avatar={<LeaderAvatar member={row.member} />}>
      {isHandUp && <Sign {...HAND} />}
      {isTop && <Sign icon={Pin} label="已置顶" />}
      {is_spotlight === 1 && <Sign icon={Focus} label="焦点视频" />}
      {isCameraOpen ? <Sign icon={Video} label="视频已开" /> : <Sign icon={VideoOff} label="视频已关" />}
      {sound && <Sign {...sound} />}
    </Listed>
  );
};

/** Somebody who takes part by phone. */
export const PhoneMemberCell = (row: InMeeting) => (
  <Listed {...row} avatar={<DeviceAvatar icon={Smartphone} />}>
    {row.member.isTop && <Sign icon={Pin} label="已置顶" />}
    <Sign icon={Phone} label="电话" />
  </Listed>
);

/** Whoever is in the meeting, however they take part. */
export const AnyMemberCell = (row: InMeeting) =>
  row.member.mem_device_type === DeviceType.phone ? (
    <PhoneMemberCell {...row} />
  ) : (
    <MeetingMemberCell {...row} />
  );

export const RaiseMemberCell = (row: Pressed) => (
  <Plain {...row}>
    <span class={styles.reason}>{row.member.handsup_reason}</span>
    <Sign {...HAND} />
  </Plain>
);

/** A viewer of a webinar. */
export const LiveMemberCell = (row: Pressed) => (
  <Plain {...row}>{row.member.isHandUp && <Sign {...HAND} />}</Plain>
);

/** A member in the waiting room. A tap does nothing shortly after the row has moved, because it was meant for another row. */
export function WaitMemberCell({ member, rows, onPress }: Pressed & { rows: WaitingRows }) {
  const isWaiting = useComputed(() => rows.isWaiting(member)).value;
  const position = useComputed(() => rows.positionOf(member)).value;
  return (
    <div class={`${styles.pair} ${isWaiting ? '' : styles.admitted}`}>
      <Plain member={member} onPress={onPress} />
      <MyOnlyTextButton class={styles.action} aria-disabled={!isWaiting} onClick={() => rows.admit(member)}>
        准入
      </MyOnlyTextButton>
      <Unseen key={position} />
    </div>
  );
}

interface InviteeProps {
  invitee: Invitee;
  onRecall: (invitee: Invitee) => void;
  onDelete: (invitee: Invitee) => void;
}

/** Somebody who is called by phone. */
export function InviteMemberCell({ invitee, onRecall, onDelete }: InviteeProps) {
  const isCalling = invitee.inviteState === 'calling';
  return (
    <div class={styles.pair}>
      <div class={styles.row}>
        <DeviceAvatar icon={Smartphone} />
        <span class={styles.lines}>
          <span class={styles.name}>{invitee.username}</span>
          <span class={styles.state}>
            {isCalling ? (
              <>
                呼叫中<span class={styles.dots}>...</span>
              </>
            ) : (
              invitee.inviteMsg || '呼叫失败'
            )}
          </span>
        </span>
      </div>
      <MyOnlyTextButton
        class={`${styles.action} ${isCalling ? styles.away : ''}`}
        data-harm
        onClick={() => onRecall(invitee)}
      >
        再次呼叫
      </MyOnlyTextButton>
      <MyOnlyTextButton class={styles.action} data-harm onClick={() => onDelete(invitee)}>
        删除
      </MyOnlyTextButton>
    </div>
  );
}
