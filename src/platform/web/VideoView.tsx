import { useLayoutEffect, useRef } from 'preact/hooks';

interface Props {
  track: MediaStreamTrack | undefined;
  /** Shows all of the picture, or fills the place with it. */
  fit: 'contain' | 'cover';
  /** There is something to see, for the first time with this track. */
  onFirstFrame?(): void;
  onResize?(size: { width: number; height: number }): void;
}

/** Shows a camera or a share in all the place that it is given. */
export function VideoView({ track, fit, onFirstFrame, onResize }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  useLayoutEffect(() => {
    const view = video.current!;
    view.srcObject = track ? new MediaStream([track]) : null;
    return () => {
      view.srcObject = null;
    };
  }, [track]);
  return (
    <video
      ref={video}
      style={{ display: 'block', width: '100%', height: '100%', objectFit: fit }}
      autoplay
      muted
      playsInline
      onLoadedData={onFirstFrame}
      onResize={({ currentTarget: { videoWidth, videoHeight } }) =>
        onResize?.({ width: videoWidth, height: videoHeight })
      }
    />
  );
}
