import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { atEnd, whenever } from '../../../core/lifetime';
import type { Member } from '../../../meeting/Member';
import type { InRoomController } from '../room/InRoomController';
import { ViewerBoard } from './ViewerBoard';
import { WebArtboardWidget } from './WebArtboardWidget';

interface Props {
  room: InRoomController;
  sharer: Member;
  picture: HTMLVideoElement;
}

/** How large a picture is that is shown whole in its place. */
function sizeOf({ clientWidth, clientHeight, videoWidth, videoHeight }: HTMLVideoElement) {
  const scale = Math.min(clientWidth / videoWidth, clientHeight / videoHeight);
  return { width: `${videoWidth * scale}px`, height: `${videoHeight * scale}px` };
}

/** Lies exactly on the picture of another member's whiteboard. */
export default function ViewerArtboard({ room, sharer, picture }: Props) {
  const [life] = useState(() => new AbortController());
  const [board] = useState(() => new ViewerBoard(room, sharer, life.signal));
  useEffect(() => () => life.abort(), [life]);

  /** Nobody reads what they write through the buttons of the room. */
  useEffect(
    () =>
      whenever(board.page.isWriting, (meanwhile) => {
        const { toolBarsShown } = room;
        if (!toolBarsShown.value) return;
        toolBarsShown.value = false;
        atEnd(meanwhile, () => {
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
