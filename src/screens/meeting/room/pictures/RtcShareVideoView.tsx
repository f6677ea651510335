import { computed } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { Attempts, abortWhen } from '../../../../core/abortSignals';
import type { Member } from '../../../../meeting/Member';
import { showAlert } from '../../../../ui/overlays/alerts';
import { Spinner } from '../../../../ui/small/Spinner';
import type { InRoomController } from '../InRoomController';
import { whileOnScreen } from '../onScreen';
import styles from './RtcVideoView.module.css';
import { VideoSurface } from './VideoSurface';

const FAILED = {
  title: '提示',
  content: '由于网络原因，加载共享内容失败。',
  confirm: '重新加载',
  cancel: '离开共享',
};

interface Props {
  controller: InRoomController;
  sharer: Member;
}

/** What another member shares, whole. */
export function RtcShareVideoView({ controller, sharer }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const { roomClient } = controller.meeting;
  const { memid } = sharer;
  const { screenConsumer } = roomClient.getMember(memid);

  useEffect(() => {
    const receive = async (seen: AbortSignal) => {
      const attempts = new Attempts(seen);
      while (!(await roomClient.shareViews.add(memid, 0, attempts.next())) && !seen.aborted) {
        const again = await ask(seen);
        if (again === false) controller.quitShare();
        if (!again) return;
      }
    };
    /** Only as long as nothing is seen: an answer may have got lost, and not the picture. */
    const isThere = computed(() => screenConsumer.value !== undefined);
    const ask = (seen: AbortSignal) => showAlert(FAILED, abortWhen(isThere, seen));
    return whileOnScreen(box.current as HTMLElement, receive);
  }, [controller, roomClient, memid]);

  const track = screenConsumer.value?.track;
  const show = (video?: HTMLVideoElement) => {
    controller.sharedPicture.value = video;
  };
  useEffect(() => () => show(), [track]);
  return (
    <div ref={box} class={styles.view} role="img" aria-label={`${sharer.username}的共享`}>
      {!controller.sharedPicture.value && (
        <div class={styles.waiting}>
          <Spinner />
        </div>
      )}
      {track && <VideoSurface key={track.id} track={track} whole onFirstFrame={show} />}
    </div>
  );
}
