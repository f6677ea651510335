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

const LOADING_FAILED = {
  title: '提示',
  content: '由于网络原因，加载共享内容失败。',
  confirm: '重新加载',
  cancel: '离开共享',
};

interface Props {
  controller: InRoomController;
  sharer: Member;
}

/** The share of another member. */
export function RtcShareVideoView({ controller, sharer }: Props) {
  const box = useRef<HTMLDivElement>(null);
  const { roomClient } = controller.meeting;
  const { memid } = sharer;
  const { screenConsumer } = roomClient.getMember(memid);

  useEffect(() => {
    const receive = async (visible: AbortSignal) => {
      const attempts = new Attempts(visible);
      while (!(await roomClient.shareViews.add(memid, 0, attempts.next())) && !visible.aborted) {
        const wantsToReload = await askToReload(visible);
        if (wantsToReload === false) controller.quitShare();
        if (!wantsToReload) return;
      }
    };
    // closes the question if the video arrives, because only the SFU's response may have been lost
    const hasVideo = computed(() => screenConsumer.value !== undefined);
    const askToReload = (visible: AbortSignal) => showAlert(LOADING_FAILED, abortWhen(hasVideo, visible));
    return whileOnScreen(box.current as HTMLElement, receive);
  }, [controller, roomClient, memid]);

  const track = screenConsumer.value?.track;
  const show = (video?: HTMLVideoElement) => {
    controller.shareVideo.value = video;
  };
  useEffect(() => () => show(), [track]);
  return (
    <div ref={box} class={styles.view} role="img" aria-label={`${sharer.username}的共享`}>
      {!controller.shareVideo.value && (
        <div class={styles.waiting}>
          <Spinner />
        </div>
      )}
      {track && <VideoSurface key={track.id} track={track} whole onFirstFrame={show} />}
    </div>
  );
}
