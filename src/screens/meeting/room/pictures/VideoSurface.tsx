import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { isLandscape } from '../../../../core/screen';
import styles from './VideoSurface.module.css';

/** A picture must be this much longer one way, in pixels, to have an orientation. */
const SQUARISH = 40;

interface Props {
  track: MediaStreamTrack;
  /** Always the whole picture. Else one that lies like the screen fills its place. */
  whole?: boolean;
  onFirstFrame?: (video: HTMLVideoElement) => void;
}

/** What a track shows, from its first frame on; before that one sees what lies below. */
export function VideoSurface({ track, whole, onFirstFrame }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  const shape = useSignal<'wide' | 'high' | 'square' | undefined>(undefined);

  useEffect(() => {
    const element = video.current as HTMLVideoElement;
    element.srcObject = new MediaStream([track]);
    const begin = element.requestVideoFrameCallback(() => {
      measure(element);
      onFirstFrame?.(element);
    });
    return () => {
      element.cancelVideoFrameCallback(begin);
      element.srcObject = null;
    };
  }, [track]);

  const measure = ({ videoWidth, videoHeight }: HTMLVideoElement) => {
    const longer = videoWidth - videoHeight;
    shape.value = longer > SQUARISH ? 'wide' : -longer > SQUARISH ? 'high' : 'square';
  };
  const fills = !whole && shape.value === (isLandscape.value ? 'wide' : 'high');
  return (
    <video
      ref={video}
      class={`${styles.video} ${fills ? styles.filling : ''} ${shape.value ? styles.shown : ''}`}
      onResize={({ currentTarget }) => shape.value && measure(currentTarget)}
      autoplay
      playsInline
      muted
    />
  );
}
