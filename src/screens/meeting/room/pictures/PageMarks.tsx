import { isPad } from '../../../../core/screen';
import { SimplePageIndicator } from '../../../../ui/small/SimplePageIndicator';
import type { InRoomController } from '../InRoomController';
import styles from './PageMarks.module.css';

const MOST_DOTS = 10;

/** Which page is on screen; that of the faces only while the toolbars are away. */
export function PageMarks({ controller }: { controller: InRoomController }) {
  const { gallery, meeting, toolBarsShown, sharePeer } = controller;
  if (sharePeer.value) return null;
  if (!meeting.members.anyCameraOpen.value) return <AudioMarks gallery={gallery} />;
  return toolBarsShown.value ? null : <VideoMarks gallery={gallery} />;
}

function AudioMarks({ gallery }: Pick<InRoomController, 'gallery'>) {
  const count = Math.min(gallery.audioPageCount.value, MOST_DOTS);
  if (count < 2) return null;
  return (
    <div class={styles.audio}>
      <SimplePageIndicator
        count={count}
        currentIndex={gallery.currentAudioPage.value % MOST_DOTS}
        normalColor="#e6f0ff4c"
        selectedColor="#ffffff"
      />
    </div>
  );
}

function VideoMarks({ gallery: { currentPage, pageCount } }: Pick<InRoomController, 'gallery'>) {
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
