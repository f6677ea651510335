/*
 * Draws one member as a button whose press either leaves the group, opens the move, or does
 * nothing. The flags computed first decide the styling, the icon and the press together, so a
 * change to one of them changes all three. The button is marked with `aria-disabled` and still
 * receives clicks, which is why the click handler tests the flags again.
 */
import { ArrowRightLeft, LogOut } from 'lucide';
import type { Member } from '../../../meeting/Member';
import { MarkedText } from '../../../ui/lists/MarkedText';
import { LeaderAvatar } from '../members/MemberAvatar';
import { StatusIcon } from '../members/MemberRows';
import rows from '../members/MemberRows.module.css';
import { nameSuffix } from '../members/nameSuffix';
import styles from './MeetingGroupCell.module.css';
import type { MeetingGroupViewModel } from './MeetingGroupViewModel';

interface Props {
  model: MeetingGroupViewModel;
  member: Member;
  /** The search text to highlight in the name. */
  mark?: string;
  onMove: (member: Member) => void;
}

/** A member's row while the groups run. Pressing it moves the member, or lets the host leave their own group. */
export function MeetingGroupCell({ model, member, mark = '', onMove }: Props) {
  const isHost = model.isHost.value;
  const mayLeave = isHost && member.isSelf && member.group_uuid !== '';
  // Never true together with `mayLeave`: on the user's own row this needs a user who isn't host,
  // while leaving needs the host.
  const mayMove = member.isSelf ? !isHost && model.mayChoose.value : isHost;
  // Shown to the host alone: a member who is assigned to a group but whose `is_group` isn't 1 gets
  // the missing style and '(未加入)' in place of the usual suffix.
  const hasNotJoined = isHost && !member.isHost && member.group_uuid !== '' && member.is_group !== 1;
  return (
    <button
      type="button"
      class={`${rows.row} ${styles.row} ${hasNotJoined ? styles.missing : ''}`}
      aria-disabled={!mayLeave && !mayMove}
      onClick={() => (mayLeave ? model.clickedExitGroup() : mayMove && onMove(member))}
    >
      <LeaderAvatar member={member} />
      <span class={rows.title}>
        <span class={rows.name}>
          <MarkedText text={member.username} mark={mark} each />
        </span>
        {hasNotJoined ? '(未加入)' : nameSuffix(member)}
      </span>
      {mayLeave && <StatusIcon icon={LogOut} label="离开讨论组" />}
      {mayMove && <StatusIcon icon={ArrowRightLeft} label="移动到" />}
    </button>
  );
}
