import type { InRoomController } from '../room/InRoomController';
import { MemberVideoView } from '../room/pictures/MemberVideoView';
import styles from './GalleryPage.module.css';

/** One page of the gallery. `page` counts from 1. */
export function GalleryPage({ controller, page }: { controller: InRoomController; page: number }) {
  const { gallery, meeting } = controller;
  const members = gallery.membersOn(page);
  if (!members.length)
    return (
      <div class={styles.empty}>
        <p class={styles.title}>当前无其他参会人视图</p>
        <p>无参会人在会议中/开启视频</p>
      </div>
    );
  return (
    <ul class={styles.tiles} data-together data-size={gallery.pageSize.value}>
      {members.map((member) => (
        <MemberVideoView key={member.memid} meeting={meeting} member={member} />
      ))}
    </ul>
  );
}
