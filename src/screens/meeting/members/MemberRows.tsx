/*
 * Draws the rows for the entries in lists of members. Members in the meeting share `InMeetingRow`,
 * which adds the highlighted name, the frame and the grip, while the cells around it choose the
 * avatar and the status icons. Simpler rows, such as those for raised hands, are built on
 * `SimpleRow`. Rows in the waiting room and rows of invitees put their buttons beside the main
 * part, because a button can't contain other buttons.
 */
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
import { IgnoreEarlyTaps } from '../../../ui/focus/IgnoreEarlyTaps';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { MyOnlyTextButton } from '../../../ui/small/buttons';
import { Icon, type IconNode } from '../../../ui/small/Icon';
import { DeviceAvatar, LeaderAvatar, MemberAvatar } from './MemberAvatar';
import styles from './MemberRows.module.css';
import { nameSuffix } from './nameSuffix';
import type { WaitingRows } from './WaitingRows';

/** The measures of these rows, for `SectionList`. */
export const MEMBER_ROWS = { rowHeight: 60, lineFrom: 76 };

interface StatusIconProps {
  icon: IconNode;
  /**
   * The icon has no text, so this is what a screen reader says.
   */
  label: string;
}
export const StatusIcon = ({ icon, label }: StatusIconProps) => (
  <span role="img" aria-label={label} class={styles.sign}>
    <Icon icon={icon} />
  </span>
);

/**
 * Shared by the cells that can show a raised hand, so that icon and label stay the same.
 */
const HAND = { icon: Hand, label: '已举手' };
/**
 * Stands twice in the table below, because `audio_status` 2 and 3 look the same to the user.
 */
const MUTED = { icon: MicOff, label: '已静音' };
/** The icons for the values of `audio_status`. */
const AUDIO_ICONS = [
  { icon: HeadphoneOff, label: '未接入音频' },
  { icon: Mic, label: '麦克风已开' },
  MUTED,
  MUTED,
];

/**
 * The row hands its own member to `onPress`, so one handler can serve all rows of a list.
 */
interface PressableRow {
  member: Member;
  onPress: (member: Member) => void;
}

/** A member's avatar and name. The children follow them. */
const SimpleRow = ({ member, onPress, children }: PressableRow & { children?: ComponentChildren }) => (
  <button type="button" class={styles.row} onClick={() => onPress(member)}>
    <MemberAvatar member={member} />
    <span class={styles.name}>{member.username}</span>
    {children}
  </button>
);

interface InMeetingProps extends PressableRow {
  /**
   * Needed for `lockedMemid`, which belongs to the whole meeting and not to a single member.
   */
  members: Members;
  /** The search text to highlight in the name. */
  mark?: string;
  /** Whether the row can be dragged to another place. */
  isMovable?: boolean;
}

/** The row of a member in the meeting. It has a frame while the main view is locked to the member. */
function InMeetingRow(row: InMeetingProps & { avatar: ComponentChildren; children: ComponentChildren }) {
  // Without a search the mark is empty.
  const { members, member, onPress, mark = '', isMovable, avatar, children } = row;
  // Reduces the shared `lockedMemid` to a boolean for this row. When the lock moves from `m3` to
  // `m7`, the result changes for these two rows only, and the others needn't render again.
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

/**
 * The camera has an icon in both states, while a raised hand, a pin and the spotlight are shown
 * only when they apply.
 */
export const MeetingMemberCell = (row: InMeetingProps) => {
  const { isHandUp, isTop, is_spotlight, isCameraOpen, audio_status } = row.member;
  // A status outside 0 to 3 finds no entry here, and the row then has no audio icon.
  const audioIcon = AUDIO_ICONS[audio_status];
  return (
    <InMeetingRow {...row} avatar={<LeaderAvatar member={row.member} />}>
      {isHandUp && <StatusIcon {...HAND} />}
      {isTop && <StatusIcon icon={Pin} label="已置顶" />}
      {is_spotlight === 1 && <StatusIcon icon={Focus} label="焦点视频" />}
      {isCameraOpen ? (
        <StatusIcon icon={Video} label="视频已开" />
      ) : (
        <StatusIcon icon={VideoOff} label="视频已关" />
      )}
      {audioIcon && <StatusIcon {...audioIcon} />}
    </InMeetingRow>
  );
};

/** A member who takes part by phone. */
export const PhoneMemberCell = (row: InMeetingProps) => (
  <InMeetingRow {...row} avatar={<DeviceAvatar icon={Smartphone} />}>
    {row.member.isTop && <StatusIcon icon={Pin} label="已置顶" />}
    <StatusIcon icon={Phone} label="电话" />
  </InMeetingRow>
);

/**
 * Only `DeviceType.phone` gets the reduced row. A `phoneWithVideo` member has a camera and
 * microphone state to show, so they get the full row, in which `MemberAvatar` draws the phone
 * icon.
 */
export const AnyMemberCell = (row: InMeetingProps) =>
  row.member.mem_device_type === DeviceType.phone ? (
    <PhoneMemberCell {...row} />
  ) : (
    <MeetingMemberCell {...row} />
  );

/**
 * The reason stands before the icon. The hand is drawn without a check, so the caller should pass
 * only members who have raised theirs.
 */
export const RaiseMemberCell = (row: PressableRow) => (
  <SimpleRow {...row}>
    <span class={styles.reason}>{row.member.handsup_reason}</span>
    <StatusIcon {...HAND} />
  </SimpleRow>
);

/** A viewer of a webinar. */
export const LiveMemberCell = (row: PressableRow) => (
  <SimpleRow {...row}>{row.member.isHandUp && <StatusIcon {...HAND} />}</SimpleRow>
);

/** A member in the waiting room. A tap does nothing shortly after the row has moved, because it was meant for another row. */
export function WaitMemberCell({ member, rows, onPress }: PressableRow & { rows: WaitingRows }) {
  // Once this is false, the button is only marked with `aria-disabled` and not really disabled.
  // Further taps thus still reach `allowWaitRoomMember`, which keeps the rows in place for another
  // moment without a second request.
  const isWaiting = useComputed(() => rows.isWaiting(member)).value;
  // Used as the key of `IgnoreEarlyTaps` below. When the row gets another place, the new key
  // mounts that component afresh, so its period starts again. If the first of three rows goes, the
  // other two change from 1 and 2 to 0 and 1, and both are guarded.
  const position = useComputed(() => rows.positionOf(member)).value;
  return (
    <div class={`${styles.pair} ${isWaiting ? '' : styles.admitted}`}>
      <SimpleRow member={member} onPress={onPress} />
      <MyOnlyTextButton
        class={styles.action}
        aria-disabled={!isWaiting}
        onClick={() => rows.allowWaitRoomMember(member)}
      >
        准入
      </MyOnlyTextButton>
      <IgnoreEarlyTaps key={position} />
    </div>
  );
}

interface InviteeProps {
  invitee: Invitee;
  onRecall: (invitee: Invitee) => void;
  onDelete: (invitee: Invitee) => void;
}

/** A phone number that is called. */
export function InviteMemberCell({ invitee, onRecall, onDelete }: InviteeProps) {
  // Any other state counts as not calling: the row shows the message of the invitation, or a
  // general text if that is empty. The button for calling again is rendered in both cases and
  // differs only in its class.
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
