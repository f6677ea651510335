import type { InRoomController } from '../InRoomController';
import styles from './AudioPage.module.css';
import { MemberAudioView } from './MemberAudioView';

/** A page of avatars, shown while all cameras are off. `page` counts from 0. */
export function AudioPage({ controller, page }: { controller: InRoomController; page: number }) {
  const { gallery, meeting } = controller;
  const isAlone = meeting.members.showMemberArr.value.length === 1;
  return (
    <div class={styles.page}>
      <ul class={styles.tiles}>
        {gallery.audioMembersOn(page).map((member) => (
          <MemberAudioView key={member.memid} meeting={meeting} member={member} isAlone={isAlone} />
        ))}
      </ul>
    </div>
  );
}
