import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { IgnoreEarlyTaps } from '../focus/IgnoreEarlyTaps';
import { scrollerOf } from '../focus/scroller';
import { Spinner } from '../small/Spinner';
import styles from './PullToRefresh.module.css';

/** Pulled further than this, in pixels, it refreshes. */
const ENOUGH = 56;
const OUTCOME_SHOWN_FOR = 600;

interface Props {
  /** Answers `false` when it failed. */
  onRefresh: () => Promise<unknown>;
  children: ComponentChildren;
}

/** Content that is loaded anew when a finger pulls it down from its top. */
export function PullToRefresh({ onRefresh, children }: Props) {
  const pulled = useSignal(0);
  const state = useSignal<'idle' | 'refreshing' | '刷新完成' | '刷新失败'>('idle');
  const start = useRef<number | undefined>(undefined);

  const release = async () => {
    const enough = pulled.value >= ENOUGH;
    start.current = undefined;
    pulled.value = 0;
    if (!enough || state.value !== 'idle') return;
    state.value = 'refreshing';
    try {
      state.value = (await onRefresh()) === false ? '刷新失败' : '刷新完成';
      await clock.sleep(OUTCOME_SHOWN_FOR);
    } finally {
      state.value = 'idle';
    }
  };
  return (
    <div
      class={styles.content}
      onTouchStart={({ currentTarget, touches }) => {
        const atTop = !scrollerOf(currentTarget)?.scrollTop;
        start.current = atTop ? touches[0]?.clientY : undefined;
      }}
      onTouchMove={({ touches }) => {
        if (start.current === undefined) return;
        pulled.value = Math.max(0, Math.min(80, ((touches[0]?.clientY ?? 0) - start.current) / 2));
      }}
      onTouchEnd={release}
      onTouchCancel={release}
    >
      <div
        class={styles.sign}
        style={{ height: `${state.value === 'idle' ? pulled.value : ENOUGH}px` }}
        role="status"
      >
        {state.value === 'idle' || state.value === 'refreshing' ? (
          <Spinner angle={state.value === 'idle' ? pulled.value * 4 : undefined} />
        ) : (
          state.value
        )}
      </div>
      {children}
      {/* What it has held down has moved back up. */}
      {state.value === 'idle' && <IgnoreEarlyTaps />}
    </div>
  );
}
