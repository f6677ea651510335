/*
 * Follows a finger from touch start to release and shows the pull as the height of a sign above
 * the content. A release far enough down runs `onRefresh`, and the sign stays open until that has
 * settled.
 */
import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import styles from './PullToRefresh.module.css';
import { scrollerOf } from './scroller';

/** Pulled further than this, in pixels, it refreshes. */
const ENOUGH = 56;

interface Props {
  onRefresh: () => Promise<unknown>;
  children: ComponentChildren;
}

/** Content that is loaded anew when a finger pulls it down from its top. */
export function PullToRefresh({ onRefresh, children }: Props) {
  const pulled = useSignal(0);
  const refreshing = useSignal(false);
  const start = useRef<number | undefined>(undefined);

  const release = async () => {
    // Has to be read before `pulled` is reset below.
    const enough = pulled.value >= ENOUGH;
    start.current = undefined;
    pulled.value = 0;
    // A second pull during a running refresh starts no other one.
    if (!enough || refreshing.value) return;
    refreshing.value = true;
    try {
      await onRefresh();
    } finally {
      refreshing.value = false;
    }
  };
  return (
    <div
      class={styles.content}
      onTouchStart={({ currentTarget, touches }) => {
        // A missing scroller also counts as being at the top.
        const atTop = !scrollerOf(currentTarget)?.scrollTop;
        start.current = atTop ? touches[0]?.clientY : undefined;
      }}
      onTouchMove={({ touches }) => {
        if (start.current === undefined) return;
        // The sign moves half as far as the finger, at most 80: refreshing takes a pull of 112
        // pixels.
        pulled.value = Math.max(0, Math.min(80, ((touches[0]?.clientY ?? 0) - start.current) / 2));
      }}
      onTouchEnd={release}
      onTouchCancel={release}
    >
      <div
        class={`${styles.sign} ${refreshing.value ? styles.turning : ''}`}
        style={{ height: `${refreshing.value ? ENOUGH : pulled.value}px` }}
        role="status"
        aria-label={refreshing.value ? '正在刷新' : undefined}
      >
        <span style={{ transform: `rotate(${pulled.value * 4}deg)` }} />
      </div>
      {children}
    </div>
  );
}
