import { useSignal } from '@preact/signals';
import { FileMusic } from 'lucide';
import { Icon } from '../../ui/small/Icon';
import { PlayButton, SeekBar } from './controls';
import styles from './RecordDetailPage.module.css';
import { usePlayer } from './usePlayer';

function OpenMedia({ path }: { path: string }) {
  const player = usePlayer<HTMLAudioElement>(path);
  return (
    <div class={styles.player}>
      {/* biome-ignore lint/a11y/useMediaCaption: nobody writes down what is said */}
      <audio ref={player.ref} preload="auto" />
      <SeekBar player={player} />
      <PlayButton player={player} />
    </div>
  );
}

/** A recording to listen to; its row opens the player and ends it. */
export function AudioCell({ path }: { path: string }) {
  const isOpen = useSignal(false);
  const toggle = () => {
    isOpen.value = !isOpen.value;
  };
  return (
    <>
      <button type="button" class={styles.file} aria-expanded={isOpen.value} onClick={toggle}>
        <Icon icon={FileMusic} />
        <span class={styles.kind}>音频</span>
        <span class={styles.open}>打开</span>
      </button>
      {isOpen.value && <OpenMedia path={path} />}
    </>
  );
}
