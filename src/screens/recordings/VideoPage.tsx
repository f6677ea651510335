import { useSignal } from '@preact/signals';
import { Maximize, Minimize, X } from 'lucide';
import type { Page } from '../../core/navigation';
import { MyOnlyIconButton } from '../../ui/small/buttons';
import { PlayButton, SeekBar } from './controls';
import { usePlayer } from './usePlayer';
import styles from './VideoPage.module.css';

/** Plays a recorded video. */
export default function VideoPage({ page }: { page: Page<'/VideoPage'> }) {
  const player = usePlayer<HTMLVideoElement>(page.args);
  const isFull = useSignal(false);
  page.onBack = () => {
    const wasFull = isFull.value;
    isFull.value = false;
    return wasFull;
  };
  return (
    <div class={styles.page}>
      <div class={styles.videoBox}>
        {/* biome-ignore lint/a11y/useMediaCaption: recordings have no captions */}
        <video ref={player.ref} class={styles.video} preload="auto" loop playsInline />
        {!player.isReady && !player.hasFailed && <p class={styles.waiting}>加载中...</p>}
        <MyOnlyIconButton
          icon={isFull.value ? Minimize : Maximize}
          label={isFull.value ? '退出全屏' : '全屏'}
          class={styles.size}
          data-switch={isFull.value}
          onClick={() => {
            isFull.value = !isFull.value;
          }}
        />
      </div>
      {!isFull.value && (
        <div class={styles.controls}>
          <SeekBar player={player} />
          <PlayButton player={player} />
          <MyOnlyIconButton icon={X} size={28} label="关闭" onClick={() => page.close()} />
        </div>
      )}
    </div>
  );
}
