import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { onAbort, whileTrue } from '../../../core/abortSignals';
import type { Member } from '../../../meeting/Member';
import type { InRoomController } from '../room/InRoomController';
import { ViewerBoard } from './ViewerBoard';
import { WebArtboardWidget } from './WebArtboardWidget';

interface Props {
  controller: InRoomController;
  sharer: Member;
  video: HTMLVideoElement;
}

/** Returns the size of a video without the black bars of its element. */
function sizeOf({ clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement) {
  const scale = Math.min(clientWidth / videoWidth, clientHeight / videoHeight);
  return { width: `${videoWidth * scale}px`, height: `${videoHeight * scale}px` };
}

/** A transparent whiteboard that covers exactly the share of another member. */
export default function ViewerArtboard({ controller, sharer, video }: Props) {
  const [abortController] = useState(() => new AbortController());
  const [board] = useState(() => new ViewerBoard(controller, sharer, abortController.signal));
  useEffect(() => () => abortController.abort(), [abortController]);

  /** Hides the toolbars while the user writes, because they could cover the text. */
  useEffect(
    () =>
      whileTrue(board.page.isWriting, (meanwhile) => {
        const { toolBarsShown } = controller;
        if (!toolBarsShown.value) return;
        toolBarsShown.value = false;
        onAbort(meanwhile, () => {
          toolBarsShown.value = true;
        });
      }),
    [board],
  );

  const size = useSignal(sizeOf(video));
  useLayoutEffect(() => {
    const measure = () => {
      size.value = sizeOf(video);
    };
    const observer = new ResizeObserver(measure);
    observer.observe(video);
    video.addEventListener('resize', measure);
    return () => {
      observer.disconnect();
      video.removeEventListener('resize', measure);
    };
  }, [video]);
  return <WebArtboardWidget board={board} size={size.value} />;
}
