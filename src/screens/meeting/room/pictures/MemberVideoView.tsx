import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { MemberInfo } from './MemberInfo';
import styles from './MemberVideoView.module.css';
import { RtcVideoView } from './RtcVideoView';

interface Props {
  meeting: Meeting;
  member: Member;
}

/** A tile of the gallery. It has a frame while the main view is locked to the member. */
export function MemberVideoView({ meeting, member }: Props) {
  const isLocked = meeting.members.lockedMemid.value === member.memid;
  return (
    <li class={`${styles.tile} ${isLocked ? styles.locked : ''}`}>
      <RtcVideoView meeting={meeting} member={member} />
      <MemberInfo meeting={meeting} member={member} isOverVideo />
    </li>
  );
}
