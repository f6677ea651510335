import { X } from 'lucide';
import type { ComponentChildren, RefObject } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { IgnoreEarlyTaps } from '../focus/IgnoreEarlyTaps';
import { MyOnlyIconButton } from '../small/buttons';
import { PanelFrame, type PanelFrameProps } from './PanelFrame';
import styles from './Sheet.module.css';

type Props = PanelFrameProps & {
  subTitle?: string;
  /** Shows the title in red. */
  isRed?: boolean;
  /** An avatar before the title. */
  picture?: ComponentChildren;
};

/** Counts how often elements were added to `root` or removed from it since it was first rendered. */
function useChangeCount(root: RefObject<Element | null>): number {
  const [count, setCount] = useState(0);
  useLayoutEffect(() => {
    const observer = new MutationObserver(() => setCount((before) => before + 1));
    observer.observe(root.current as Element, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [root]);
  return count;
}

/**
 * A small panel with a few actions. On a TV, the close button has the focus at first.
 *
 * When the actions change, taps are ignored for a moment, because they were meant for the previous ones. Example: the host
 * taps 设为主讲人 when the member turns their camera on, so that another action appears above, and all move.
 */
export function Sheet({ subTitle, isRed, picture, children, ...frame }: Props) {
  const actions = useRef<HTMLDivElement>(null);
  const changes = useChangeCount(actions);
  return (
    <PanelFrame height="content" {...frame}>
      <header class={styles.header}>
        {picture}
        <div class={styles.texts}>
          <h1 class={`${styles.title} ${isRed ? styles.red : ''}`}>{frame.title}</h1>
          {subTitle && <p class={styles.subTitle}>{subTitle}</p>}
        </div>
        <MyOnlyIconButton icon={X} size={24} label="关闭" data-autofocus onClick={() => frame.page.close()} />
      </header>
      <div class={styles.body} data-uncropped>
        <div class={styles.actions}>
          <div ref={actions}>{children}</div>
          {changes > 0 && <IgnoreEarlyTaps key={changes} />}
        </div>
      </div>
    </PanelFrame>
  );
}
