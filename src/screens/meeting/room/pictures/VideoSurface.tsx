import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { isLandscape } from '../../../../core/screen';
import styles from './VideoSurface.module.css';

/** A video counts as square if its sides differ by less, in pixels. */
const MAX_SQUARE_DIFFERENCE = 40;

interface Props {
  track: MediaStreamTrack;
  /** Never crops the video. Otherwise a video with the screen's orientation is cropped to fill the element. */
  whole?: boolean;
  onFirstFrame?: (video: HTMLVideoElement) => void;
}

/** Plays a video track. It is transparent until the first frame. */
export function VideoSurface({ track, whole, onFirstFrame }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  const shape = useSignal<'wide' | 'high' | 'square' | undefined>(undefined);

  useEffect(() => {
    const element = video.current as HTMLVideoElement;
    element.srcObject = new MediaStream([track]);
    const frameCallback = element.requestVideoFrameCallback(() => {
      measure(element);
      onFirstFrame?.(element);
    });
    return () => {
      element.cancelVideoFrameCallback(frameCallback);
      element.srcObject = null;
    };
  }, [track]);

  const measure = ({ videoWidth, videoHeight }: HTMLVideoElement) => {
    const difference = videoWidth - videoHeight;
    shape.value =
      difference > MAX_SQUARE_DIFFERENCE ? 'wide' : -difference > MAX_SQUARE_DIFFERENCE ? 'high' : 'square';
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
