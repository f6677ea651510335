import { useSignal } from '@preact/signals';
import type { ComponentChildren, TargetedTouchEvent } from 'preact';
import { clock } from '../../core/clock';
import { IgnoreEarlyTaps } from '../focus/IgnoreEarlyTaps';
import { scrollerOf } from '../focus/scroller';
import { followTouch } from '../moving/followTouch';
import { Spinner } from '../small/Spinner';
import styles from './PullToRefresh.module.css';

/** How far the user has to pull down, in pixels. */
const REFRESH_DISTANCE = 56;
const RESULT_SHOWN_MS = 600;

interface Props {
  /** Resolves to `false` if it has failed. */
  onRefresh: () => Promise<unknown>;
  children: ComponentChildren;
}

/** Content that the user can reload by pulling it down. */
export function PullToRefresh({ onRefresh, children }: Props) {
  /** How far the content is pulled down, in pixels. */
  const distance = useSignal(0);
  const state = useSignal<'idle' | 'refreshing' | '刷新完成' | '刷新失败'>('idle');

  const release = async () => {
    const isFarEnough = distance.value >= REFRESH_DISTANCE;
    distance.value = 0;
    if (!isFarEnough || state.value !== 'idle') return;
    state.value = 'refreshing';
    try {
      state.value = (await onRefresh()) === false ? '刷新失败' : '刷新完成';
      await clock.sleep(RESULT_SHOWN_MS);
    } finally {
      state.value = 'idle';
    }
  };
  const pull = ({ currentTarget, target, touches }: TargetedTouchEvent<HTMLElement>) => {
    if (scrollerOf(currentTarget)?.scrollTop) return;
    const yOf = ([touch]: TouchList) => touch?.clientY ?? 0;
    const start = yOf(touches);
    const move = ({ touches }: TouchEvent) => {
      distance.value = Math.max(0, Math.min(80, (yOf(touches) - start) / 2));
    };
    followTouch({ target }, release, move);
  };
  return (
    <div class={styles.content} onTouchStart={pull}>
      <div
        class={styles.sign}
        style={{ height: `${state.value === 'idle' ? distance.value : REFRESH_DISTANCE}px` }}
        role="status"
      >
        {state.value === 'idle' || state.value === 'refreshing' ? (
          <Spinner angle={state.value === 'idle' ? distance.value * 4 : undefined} />
        ) : (
          state.value
        )}
      </div>
      {children}
      {/* The content has just moved back up, so a tap could hit another row than the user meant. */}
      {state.value === 'idle' && <IgnoreEarlyTaps />}
    </div>
  );
}
