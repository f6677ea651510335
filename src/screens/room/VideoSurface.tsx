import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { isLandscape } from '../../core/screen';
import styles from './VideoSurface.module.css';

/** A picture must be this much longer one way, in pixels, to have an orientation. */
const SQUARISH = 40;

interface Props {
  track: MediaStreamTrack;
  /** Always the whole picture. Else one that lies like the screen fills its place. */
  whole?: boolean;
}

/** What a track shows, from its first frame on; before that one sees what lies below. */
export function VideoSurface({ track, whole }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  const shape = useSignal<'wide' | 'high' | 'square' | undefined>(undefined);

  useEffect(() => {
    const element = video.current as HTMLVideoElement;
    const measure = () => {
      const longer = element.videoWidth - element.videoHeight;
      shape.value = longer > SQUARISH ? 'wide' : -longer > SQUARISH ? 'high' : 'square';
    };
    const showFirst = element.requestVideoFrameCallback(measure);
    element.addEventListener('resize', () => shape.value && measure());
    element.srcObject = new MediaStream([track]);
    return () => {
      element.cancelVideoFrameCallback(showFirst);
      element.srcObject = null;
    };
  }, [track]);

  const fills = !whole && shape.value === (isLandscape.value ? 'wide' : 'high');
  return (
    <video
      ref={video}
      class={`${styles.video} ${fills ? styles.filling : ''} ${shape.value ? styles.shown : ''}`}
      autoplay
      playsInline
      muted
    />
  );
}
