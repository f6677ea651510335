import type { Signal } from '@preact/signals';
import { PanelBottomClose, PanelBottomOpen } from 'lucide';
import type { ComponentChildren, TargetedKeyboardEvent } from 'preact';
import { Pager } from '../../../ui/moving/Pager';
import { Icon } from '../../../ui/small/Icon';
import { GalleryPage } from '../gallery/GalleryPage';
import type { InRoomController } from './InRoomController';
import styles from './MeetingView.module.css';
import { AudioPage } from './pictures/AudioPage';
import { RtcShareVideoView } from './pictures/RtcShareVideoView';
import { SpeakerView } from './pictures/SpeakerView';

interface Pages {
  label: string;
  count: number;
  index: Signal<number>;
  page: (index: number) => ComponentChildren;
}

function pagesOf(controller: InRoomController): Pages {
  const { gallery, meeting } = controller;
  if (meeting.members.anyCameraOpen.value)
    return {
      label: '视频',
      count: Math.max(1, gallery.pageCount.value) + 1,
      index: gallery.currentPage,
      page: (at) =>
        at === 0 ? (
          <SpeakerView controller={controller} />
        ) : (
          <GalleryPage controller={controller} page={at} />
        ),
    };
  return {
    label: '参会人',
    count: Math.max(1, gallery.audioPageCount.value),
    index: gallery.currentAudioPage,
    page: (at) => <AudioPage controller={controller} page={at} />,
  };
}

/**
 * Shows the share, the cameras or, while all are off, the avatars. A tap or Enter shows and hides the toolbars. If the user
 * may draw on the share, there is a button for that.
 */
export function MeetingView({ controller }: { controller: InRoomController }) {
  const { toolBarsShown, sharePeer } = controller;
  const sharer = sharePeer.value;
  const pages = sharer ? undefined : pagesOf(controller);
  /** While the user may draw, the whiteboard receives the taps. */
  const isDrawing = controller.annotationAllowed.value;

  const turnPages = (step: number) => {
    const next = (pages?.index.value ?? 0) + step;
    if (pages && next >= 0 && next < pages.count) pages.index.value = next;
  };
  const onKeyDown = (event: TargetedKeyboardEvent<HTMLElement>) => {
    const page = event.currentTarget.parentElement;
    if (isDrawing && event.key !== 'ArrowDown') return;
    if (event.key === 'ArrowLeft') turnPages(-1);
    else if (event.key === 'ArrowRight') turnPages(1);
    // focuses the microphone button, even if a card is nearer
    else if (event.key === 'ArrowDown' && toolBarsShown.value)
      page?.querySelector<HTMLElement>('nav > button')?.focus();
    else return;
    event.preventDefault();
  };
  const toggle = () => {
    toolBarsShown.value = !toolBarsShown.value;
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the button inside
    <div class={styles.view} onClick={toggle} onKeyDown={onKeyDown}>
      {sharer && <RtcShareVideoView key={sharer.memid} controller={controller} sharer={sharer} />}
      {pages && <Pager key={pages.label} {...pages} tabIndex={-1} />}
      <button
        type="button"
        class={isDrawing ? styles.button : styles.keys}
        aria-label="工具栏"
        aria-expanded={toolBarsShown.value}
        data-autofocus
        data-framed={isDrawing ? undefined : ''}
      >
        {isDrawing && <Icon icon={toolBarsShown.value ? PanelBottomClose : PanelBottomOpen} />}
      </button>
    </div>
  );
}
