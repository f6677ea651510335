import { isPad } from '../../../../core/screen';
import { SimplePageIndicator } from '../../../../ui/small/SimplePageIndicator';
import type { InRoomController } from '../InRoomController';
import styles from './PageMarks.module.css';

const MAX_DOTS = 10;

/** Indicates the current page. Over videos, it is shown only while the toolbars are hidden. */
export function PageMarks({ controller }: { controller: InRoomController }) {
  const { gallery, meeting, toolBarsShown, sharePeer } = controller;
  if (sharePeer.value) return null;
  if (!meeting.members.anyCameraOpen.value) return <AudioIndicator gallery={gallery} />;
  return toolBarsShown.value ? null : <VideoIndicator gallery={gallery} />;
}

function AudioIndicator({ gallery }: Pick<InRoomController, 'gallery'>) {
  const count = Math.min(gallery.audioPageCount.value, MAX_DOTS);
  if (count < 2) return null;
  return (
    <div class={styles.audio}>
      <SimplePageIndicator
        count={count}
        currentIndex={gallery.currentAudioPage.value % MAX_DOTS}
        normalColor="#e6f0ff4c"
        selectedColor="#ffffff"
      />
    </div>
  );
}

function VideoIndicator({ gallery: { currentPage, pageCount } }: Pick<InRoomController, 'gallery'>) {
  const page = currentPage.value;
  const goTo = (to: number) => () => {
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
        <button type="button" tabIndex={-1} aria-label="发言者" aria-current={page === 0} onClick={goTo(0)} />
        <button
          type="button"
          tabIndex={-1}
          aria-label="画廊"
          aria-current={page > 0}
          onClick={goTo(Math.min(page + 1, Math.max(1, pageCount.value)))}
        />
      </nav>
    </>
  );
}
