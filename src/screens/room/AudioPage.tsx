import styles from './AudioPage.module.css';
import type { InRoomController } from './InRoomController';
import { MemberAudioView } from './MemberAudioView';

/** A page of members while nobody is seen, from 0 on. */
export function AudioPage({ room, page }: { room: InRoomController; page: number }) {
  const { gallery, meeting } = room;
  const all = meeting.members.showMemberArr.value;
  const size = gallery.audioPageSize.value;
  const members = all.slice(page * size, (page + 1) * size);
  return (
    <div class={styles.page}>
      <ul class={styles.tiles}>
        {members.map((member) => (
          <MemberAudioView key={member.memid} meeting={meeting} member={member} isAlone={all.length === 1} />
        ))}
      </ul>
    </div>
  );
}
