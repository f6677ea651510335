import { isLandscape } from '../../core/screen';
import type { Meeting } from '../../meeting/Meeting';
import styles from './AudioPage.module.css';
import { MemberAudioView } from './MemberAudioView';

export const membersPerAudioPage = (landscape: boolean) => (landscape ? 6 : 9);

interface Props {
  meeting: Meeting;
  /** From 0 on. */
  page: number;
  perPage: number;
}

/** A page of members while nobody is seen. */
export function AudioPage({ meeting, page, perPage }: Props) {
  const all = meeting.members.showMemberArr.value;
  const members = all.slice(page * perPage, (page + 1) * perPage);
  const columns = Math.min(members.length, isLandscape.value ? 6 : 3);
  return (
    <div class={styles.page}>
      <ul class={styles.tiles} style={{ '--columns': columns }}>
        {members.map((member) => (
          <MemberAudioView key={member.memid} meeting={meeting} member={member} isAlone={all.length === 1} />
        ))}
      </ul>
    </div>
  );
}
