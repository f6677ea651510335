import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../../../core/clock';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { whileOnScreen } from '../onScreen';
import styles from './RtcVideoView.module.css';
import { VideoSurface } from './VideoSurface';

/** If a video hasn't started after this time, the client requests it again. */
const FIRST_FRAME_TIMEOUT_MS = 1000;

interface Props {
  meeting: Meeting;
  member: Member;
  /** Whether to receive the highest resolution. */
  isBig?: boolean;
  onFirstFrame?: () => void;
}

/** A member's camera, or a placeholder. The video is received only while the element is visible. */
export function RtcVideoView({ meeting, member, isBig = false, onFirstFrame }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const { roomClient } = meeting;
  const { memid, isSelf } = member;
  // after an outage, the consumer of a camera that is off may still exist, so `isCameraOpen` decides
  const remoteTrack = member.isCameraOpen
    ? roomClient.getMember(memid).videoConsumer.value?.track
    : undefined;
  const track = isSelf ? roomClient.engine.own.cwebcam.value?.track.value : remoteTrack;

  useEffect(() => {
    if (isSelf) return undefined;
    const receive = (visible: AbortSignal) => void roomClient.cameraViews.add(memid, isBig ? 2 : 0, visible);
    return whileOnScreen(box.current as HTMLElement, receive);
  }, [roomClient, memid, isSelf, isBig]);

  const cancelRestart = useRef<() => void>(undefined);
  useEffect(() => {
    if (isSelf || !track) return undefined;
    cancelRestart.current = clock.after(FIRST_FRAME_TIMEOUT_MS, () =>
      roomClient.cameraViews.restartStream(memid),
    );
    return cancelRestart.current;
  }, [roomClient, memid, isSelf, track]);

  const onStart = () => {
    cancelRestart.current?.();
    onFirstFrame?.();
  };
  return (
    <div ref={box} class={styles.view}>
      <svg class={styles.person} viewBox="0 0 24 24" aria-hidden="true">
        <circle cx="12" cy="9" r="3.6" />
        <path d="M4.8 20a7.2 6 0 0 1 14.4 0z" />
      </svg>
      {track && <VideoSurface key={track.id} track={track} onFirstFrame={onStart} />}
    </div>
  );
}
