import { useComputed } from '@preact/signals';
import { Mic, MicOff } from 'lucide';
import type { Meeting } from '../../meeting/Meeting';
import type { Member } from '../../meeting/Member';
import { Icon } from '../../ui/Icon';
import styles from './MemberInfo.module.css';

interface Props {
  meeting: Meeting;
  member: Member;
  /** Lies over a picture. */
  isAbove?: boolean;
}

/** A member's name and microphone, which lights up while the member speaks. */
export function MemberInfo({ meeting: { members, own }, member, isAbove }: Props) {
  const isOpen = member.isSelf ? own.isOpenMic.value : member.audio_status === 1;
  const look = useComputed(() =>
    members.speaking.value.includes(member.memid) ? `${styles.mic} ${styles.speaking}` : styles.mic,
  );
  return (
    <p class={`${styles.info} ${isAbove ? styles.above : ''}`}>
      <span class={look}>
        <Icon icon={isOpen ? Mic : MicOff} size={14} />
      </span>
      <span class={styles.name}>{member.username}</span>
    </p>
  );
}
