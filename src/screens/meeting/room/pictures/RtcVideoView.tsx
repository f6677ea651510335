import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../../../core/clock';
import type { Meeting } from '../../../../meeting/Meeting';
import type { Member } from '../../../../meeting/Member';
import { whileOnScreen } from '../onScreen';
import styles from './RtcVideoView.module.css';
import { VideoSurface } from './VideoSurface';

/** A picture that takes longer has got lost on its way. */
const FIRST_FRAME_TIMEOUT_MS = 1000;

interface Props {
  meeting: Meeting;
  member: Member;
  /** Asks for the finest picture. */
  isBig?: boolean;
  onFirstFrame?: () => void;
}

/** A member's camera, received only while it is on screen; a person's outline while there is no picture. */
export function RtcVideoView({ meeting, member, isBig = false, onFirstFrame }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const { roomClient } = meeting;
  const { memid, isSelf } = member;
  /** Who was cut off when a camera went off keeps its last picture: the member's record knows. */
  const sent = member.isCameraOpen ? roomClient.getMember(memid).videoConsumer.value?.track : undefined;
  const track = isSelf ? roomClient.engine.own.cwebcam.value?.track.value : sent;

  useEffect(() => {
    if (isSelf) return undefined;
    const receive = (seen: AbortSignal) => void roomClient.cameraViews.add(memid, isBig ? 2 : 0, seen);
    return whileOnScreen(box.current as HTMLElement, receive);
  }, [roomClient, memid, isSelf, isBig]);

  const awaited = useRef<() => void>(undefined);
  useEffect(() => {
    if (isSelf || !track) return undefined;
    awaited.current = clock.after(FIRST_FRAME_TIMEOUT_MS, () => roomClient.cameraViews.restartStream(memid));
    return awaited.current;
  }, [roomClient, memid, isSelf, track]);

  const begin = () => {
    awaited.current?.();
    onFirstFrame?.();
  };
  return (
    <div ref={box} class={styles.view}>
      <svg class={styles.person} viewBox="0 0 24 24" aria-hidden="true">
        <circle cx="12" cy="9" r="3.6" />
        <path d="M4.8 20a7.2 6 0 0 1 14.4 0z" />
      </svg>
      {track && <VideoSurface key={track.id} track={track} onFirstFrame={begin} />}
    </div>
  );
}
