import { ArrowRightLeft, LogOut } from 'lucide';
import type { Meeting } from '../../../meeting/Meeting';
import type { Member } from '../../../meeting/Member';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { Icon } from '../../../ui/small/Icon';
import { MVAvatar } from '../../../ui/small/MVAvatar';
import styles from './MeetingGroupCell.module.css';

interface Props {
  meeting: Meeting;
  member: Member;
  /** What people search for. */
  mark?: string;
  onMove: (member: Member) => void;
  onExit: () => void;
}

/** What pressing a member does while groups talk: the host moves others and leaves a group, some may move themselves. */
function actionOn(member: Member, { selfMember, settings }: Meeting) {
  if (selfMember.isHost) return member.isSelf ? member.group_uuid && 'exit' : 'move';
  return member.isSelf && settings.value.is_allow_group_select === 1 && 'move';
}

/** A member while groups talk. */
export function MeetingGroupCell({ meeting, member, mark = '', onMove, onExit }: Props) {
  const action = actionOn(member, meeting);
  const isMissing =
    meeting.selfMember.isHost && !member.isHost && member.group_uuid !== '' && member.is_group !== 1;
  const press = { exit: onExit, move: () => onMove(member) };
  return (
    <button
      type="button"
      class={`${styles.row} ${isMissing ? styles.missing : ''}`}
      aria-disabled={!action}
      onClick={() => action && press[action]()}
    >
      <MVAvatar name={member.username} size={44} />
      <span class={styles.title}>
        <span class={styles.name}>
          <MarkedText text={member.username} mark={mark} each />
        </span>
        {isMissing ? '(未加入)' : ''}
      </span>
      {action && <Icon icon={action === 'exit' ? LogOut : ArrowRightLeft} class={styles.action} />}
    </button>
  );
}
