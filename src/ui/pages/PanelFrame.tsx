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
   * The height on a phone: `content`, or `half` of the screen until the user pulls the panel up. The user can close
   * both by dragging them down. By default, a panel covers nearly the whole screen.
   */
  height?: 'content' | 'half';
  /** Slides up from the lower edge on every device. The route needs the transition `up`. */
  isSheet?: boolean;
  children: ComponentChildren;
}

/**
 * A panel that covers a part of the page. It slides up on a phone, and fills the right half on pads and TVs. A tap
 * outside closes it.
 */
export function PanelFrame({ page, title, height, isSheet, children }: PanelFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  /** Whether the user is scrolling. The browser also scrolls by itself, for example when the content grows. */
  const isDragged = useRef(false);
  const setDragged = (value: boolean) => () => {
    isDragged.current = value;
  };
  const scrollUp = () => {
    const element = frame.current;
    if (!element) return; // A scroll event may arrive after the panel has closed.
    element.scrollTop = height === 'half' ? element.clientHeight / 2 : element.scrollHeight;
  };
  const onScrolledDown = () => (isDragged.current ? page.close() : scrollUp());
  const layoutClass =
    isPad.value && !isSheet ? styles.side : height ? `${styles.draggable} ${styles[height]}` : '';
  useLayoutEffect(scrollUp, [layoutClass]);
  return (
    <div
      ref={frame}
      class={`${styles.frame} ${layoutClass}`}
      onTouchStart={setDragged(false)}
      onTouchMove={setDragged(true)}
      onWheel={setDragged(true)}
      onScroll={({ currentTarget }) => currentTarget.scrollTop < 1 && onScrolledDown()}
    >
      <div class={styles.beside} onClick={() => page.close()} aria-hidden="true" />
      <Scope class={styles.panel} role="dialog" aria-modal aria-label={title}>
        {children}
      </Scope>
    </div>
  );
}
