import { isPad } from '../../core/screen';
import type { InRoomController } from './InRoomController';
import styles from './PageMarks.module.css';

/** Which page is on screen, while the toolbars are away. */
export function PageMarks({ room }: { room: InRoomController }) {
  const { gallery, meeting, toolBarsShown, sharePeer } = room;
  const { currentPage, pageCount } = gallery;
  if (toolBarsShown.value || sharePeer.value || !meeting.members.anyCameraOpen.value) return null;
  const page = currentPage.value;
  const turnTo = (to: number) => () => {
    currentPage.value = to;
  };
  return (
    <>
      {!isPad.value && page > 0 && pageCount.value > 0 && (
        <p class={styles.page}>
          {page}/{pageCount.value}
        </p>
      )}
      <nav class={styles.dots} aria-label="视图">
        <button
          type="button"
          tabIndex={-1}
          aria-label="发言者"
          aria-current={page === 0}
          onClick={turnTo(0)}
        />
        <button
          type="button"
          tabIndex={-1}
          aria-label="画廊"
          aria-current={page > 0}
          onClick={turnTo(Math.min(page + 1, Math.max(1, pageCount.value)))}
        />
      </nav>
    </>
  );
}
