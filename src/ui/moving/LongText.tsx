import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import styles from './LongText.module.css';

interface Props {
  class?: string;
  children: ComponentChildren;
}

/** A text in a place of its own. When it is longer than that it takes the focus, and the arrow keys scroll it. */
export function LongText({ class: look, children }: Props) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = place.current as HTMLDivElement;
    const sizes = new ResizeObserver(() => {
      element.tabIndex = element.scrollHeight > element.clientHeight ? 0 : -1;
    });
    sizes.observe(element);
    sizes.observe(element.firstElementChild as Element);
    return () => sizes.disconnect();
  }, []);
  return (
    <div ref={place} class={`${styles.place} ${look ?? ''}`} role="document">
      <div>{children}</div>
    </div>
  );
}
