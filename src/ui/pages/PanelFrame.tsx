import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { Page } from '../../core/navigation';
import { isPad } from '../../core/screen';
import { Scope } from '../focus/Scope';
import styles from './PanelFrame.module.css';

export interface PanelFrameProps {
  page: Pick<Page, 'close'>;
  title: string;
  /** On a phone it is as high as its content, not nearly the whole screen, and closes when it is dragged down. */
  fits?: 'content';
  children: ComponentChildren;
}

/**
 * What leaves the page below in sight: from below on a phone, the right half on pad and TV. A tap beside it
 * closes it and no other.
 */
export function PanelFrame({ page, title, fits, children }: PanelFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = frame.current as HTMLDivElement;
    element.scrollTop = element.clientHeight;
  }, []);
  const look = isPad.value ? styles.side : fits ? styles.dragged : '';
  return (
    <div
      ref={frame}
      class={`${styles.frame} ${look}`}
      onScroll={({ currentTarget }) => currentTarget.scrollTop < 1 && page.close()}
    >
      <div class={styles.beside} onClick={() => page.close()} aria-hidden="true" />
      <Scope class={styles.panel} role="dialog" aria-modal aria-label={title}>
        {children}
      </Scope>
    </div>
  );
}
