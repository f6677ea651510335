import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { isPad } from '../../core/screen';
import { Scope } from '../focus/Scope';
import styles from './PanelFrame.module.css';

export interface PanelFrameProps {
  page: Pick<Page, 'close'>;
  title: string;
  /**
   * How high it is on a phone: nearly the whole screen; with `content` as high as that; with `half` of the screen
   * it can be pulled up. The last two close when they are dragged down.
   */
  fits?: 'content' | 'half';
  /** Comes from below on every device; its route has the transition `up`. */
  isSheet?: boolean;
  children: ComponentChildren;
}

/**
 * What leaves the page below in sight: from below on a phone, the right half on pad and TV. A tap beside it
 * closes it and no other.
 */
export function PanelFrame({ page, title, fits, isSheet, children }: PanelFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  /** A busy browser may also scroll by itself, when what the panel holds grows. */
  const isDragged = useRef(false);
  const dragged = (now: boolean) => () => {
    isDragged.current = now;
  };
  const open = () => {
    const element = frame.current;
    if (!element) return; // It has closed, and scrolled a little before.
    element.scrollTop = fits === 'half' ? element.clientHeight / 2 : element.scrollHeight;
  };
  const atBottom = () => (isDragged.current ? page.close() : open());
  const look = isPad.value && !isSheet ? styles.side : fits ? `${styles.dragged} ${styles[fits]}` : '';
  useLayoutEffect(open, [look]);
  return (
    <div
      ref={frame}
      class={`${styles.frame} ${look}`}
      onTouchStart={dragged(false)}
      onTouchMove={dragged(true)}
      onWheel={dragged(true)}
      onScroll={({ currentTarget }) => currentTarget.scrollTop < 1 && atBottom()}
    >
      <div class={styles.beside} onClick={() => page.close()} aria-hidden="true" />
      <Scope class={styles.panel} role="dialog" aria-modal aria-label={title}>
        {children}
      </Scope>
    </div>
  );
}
