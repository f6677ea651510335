import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { MemberAvatar } from '../../members/MemberAvatar';
import styles from './MemberAudioView.module.css';
import { hasOpenMic, MemberInfo } from './MemberInfo';

interface Props {
  meeting: Meeting;
  member: Member;
  isAlone: boolean;
}

/** A member's avatar. It has a frame while the microphone is on, unless the user is alone. */
export function MemberAudioView({ meeting, member, isAlone }: Props) {
  const isHeard = !isAlone && hasOpenMic(meeting, member);
  return (
    <li class={`${styles.tile} ${isHeard ? styles.heard : ''}`}>
      <MemberAvatar member={member} size={60} />
      <MemberInfo meeting={meeting} member={member} />
    </li>
  );
}
