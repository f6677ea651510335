import { useComputed } from '@preact/signals';
import { Mic, MicOff } from 'lucide';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { Icon } from '../../../../ui/small/Icon';
import styles from './MemberInfo.module.css';

export const hasOpenMic = ({ own }: Pick<Meeting, 'own'>, member: Member) =>
  member.isSelf ? own.isOpenMic.value : member.isMicOpen;

interface Props {
  meeting: Meeting;
  member: Member;
  /** Whether it covers a part of a video. */
  isOverVideo?: boolean;
}

/** A member's name and microphone. The microphone is green while the member speaks. */
export function MemberInfo({ meeting, member, isOverVideo }: Props) {
  const isOpen = hasOpenMic(meeting, member);
  const isSpeaking = useComputed(() => meeting.members.speaking.value.includes(member.memid));
  return (
    <p class={`${styles.info} ${isOverVideo ? styles.overVideo : ''}`}>
      <span class={`${styles.mic} ${isOpen && isSpeaking.value ? styles.speaking : ''}`}>
        <Icon icon={isOpen ? Mic : MicOff} size={14} />
      </span>
      <span class={styles.name}>{member.username}</span>
    </p>
  );
}
