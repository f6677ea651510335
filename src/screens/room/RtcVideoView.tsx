import { useEffect, useRef } from 'preact/hooks';
import type { Meeting } from '../../meeting/Meeting';
import type { Member } from '../../meeting/Member';
import { whileOnScreen } from './onScreen';
import styles from './RtcVideoView.module.css';
import { VideoSurface } from './VideoSurface';

interface Props {
  meeting: Meeting;
  member: Member;
  /** Asks for the finest picture. */
  isBig?: boolean;
}

/** A member's camera, received only while it is on screen; a person's outline while there is no picture. */
export function RtcVideoView({ meeting, member, isBig = false }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const { roomClient } = meeting;
  const { memid, isSelf } = member;

  useEffect(() => {
    if (isSelf) return undefined;
    const life = new AbortController();
    const receive = (seen: AbortSignal) => void roomClient.cameraViews.add(memid, isBig ? 2 : 0, seen);
    whileOnScreen(box.current as HTMLElement, receive, life.signal);
    return () => life.abort();
  }, [roomClient, memid, isSelf, isBig]);

  const track = isSelf
    ? roomClient.engine.own.cwebcam.value?.track.value
    : roomClient.getMember(memid).videoConsumer.value?.track;
  return (
    <div ref={box} class={styles.view}>
      <svg class={styles.person} viewBox="0 0 24 24" aria-hidden="true">
        <circle cx="12" cy="9" r="3.6" />
        <path d="M4.8 20a7.2 6 0 0 1 14.4 0z" />
      </svg>
      {track && <VideoSurface key={track.id} track={track} />}
    </div>
  );
}
