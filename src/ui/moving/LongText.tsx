import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import styles from './LongText.module.css';

interface Props {
  class?: string;
  children: ComponentChildren;
}

/** A text in a place of its own. When it is longer than that, the up and down keys scroll it before they go on. */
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
  const scroll = (event: KeyboardEvent) => {
    const { scrollTop, scrollHeight, clientHeight } = event.currentTarget as HTMLElement;
    const way = { ArrowUp: -scrollTop, ArrowDown: scrollHeight - clientHeight - scrollTop }[event.key];
    if (!way || Math.abs(way) < 1) return;
    event.preventDefault();
    place.current?.scrollBy({ top: (Math.sign(way) * clientHeight) / 2, behavior: 'smooth' });
  };
  return (
    <div ref={place} class={`${styles.place} ${look ?? ''}`} role="document" onKeyDown={scroll}>
      <div>{children}</div>
    </div>
  );
}
