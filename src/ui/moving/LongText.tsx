import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import styles from './LongText.module.css';

interface Props {
  class?: string;
  children: ComponentChildren;
}

/** A text of limited height. If it needs scrolling, it can get the focus, so that arrow keys scroll it. */
export function LongText({ class: className, children }: Props) {
  const container = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = container.current as HTMLDivElement;
    const resizeObserver = new ResizeObserver(() => {
      element.tabIndex = element.scrollHeight > element.clientHeight ? 0 : -1;
    });
    resizeObserver.observe(element);
    resizeObserver.observe(element.firstElementChild as Element);
    return () => resizeObserver.disconnect();
  }, []);
  return (
    <div ref={container} class={`${styles.container} ${className ?? ''}`} role="document">
      <div>{children}</div>
    </div>
  );
}
