import { Pause, Play, RotateCcw } from 'lucide';
import { durationTransform } from '../../core/durations';
import { Slider } from '../../ui/moving/Slider';
import { MyOnlyTextButton } from '../../ui/small/buttons';
import { Icon } from '../../ui/small/Icon';
import { Spinner } from '../../ui/small/Spinner';
import styles from './controls.module.css';
import type { Player } from './usePlayer';

type Props = { player: Omit<Player, 'ref'> };

/** Shows the position and the remaining time, and lets the user seek. */
export const SeekBar = ({ player: { position, duration, loaded, seek } }: Props) => (
  <div class={styles.seekBar}>
    <Slider
      label="播放进度"
      value={position}
      max={duration}
      step={Math.max(1, duration / 100)}
      loaded={loaded}
      disabled={!duration}
      text={durationTransform}
      onChange={seek}
    />
    <p class={styles.times}>
      <span>{durationTransform(position)}</span>
      <span>{durationTransform(duration - position)}</span>
    </p>
  </div>
);

/** Plays and pauses. If the recording failed to load, loads it again. */
export function PlayButton({ player }: Props) {
  if (player.hasFailed) return <MyOnlyTextButton onClick={player.load}>加载失败，重新加载</MyOnlyTextButton>;
  const [label, icon] = player.hasEnded
    ? (['重播', RotateCcw] as const)
    : player.isPlaying
      ? (['暂停', Pause] as const)
      : (['播放', Play] as const);
  return (
    <button
      type="button"
      class={styles.play}
      aria-label={label}
      data-autofocus
      data-switch={label}
      onClick={player.toggle}
    >
      {player.isWaiting ? <Spinner /> : <Icon icon={icon} size={24} />}
    </button>
  );
}
