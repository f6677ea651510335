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
  picture: HTMLVideoElement;
}

/** How large a picture is that is shown whole in its place. */
function sizeOf({ clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement) {
  const scale = Math.min(clientWidth / videoWidth, clientHeight / videoHeight);
  return { width: `${videoWidth * scale}px`, height: `${videoHeight * scale}px` };
}

/** Lies exactly on the picture of another member's whiteboard. */
export default function ViewerArtboard({ controller, sharer, picture }: Props) {
  const [abortController] = useState(() => new AbortController());
  const [board] = useState(() => new ViewerBoard(controller, sharer, abortController.signal));
  useEffect(() => () => abortController.abort(), [abortController]);

  /** Nobody reads what they write through the buttons of the room. */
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

  const size = useSignal(sizeOf(picture));
  useLayoutEffect(() => {
    const measure = () => {
      size.value = sizeOf(picture);
    };
    const places = new ResizeObserver(measure);
    places.observe(picture);
    picture.addEventListener('resize', measure);
    return () => {
      places.disconnect();
      picture.removeEventListener('resize', measure);
    };
  }, [picture]);
  return <WebArtboardWidget board={board} size={size.value} />;
}
