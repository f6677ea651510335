import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import styles from './GrowingList.module.css';

interface Props<T> {
  label: string;
  /** New ones come at the end. */
  items: readonly T[];
  /** `above` is the one before. Asked again only when one of them changes, a signal that it read, or `row` itself. */
  row: (item: T, above: T | undefined) => ComponentChildren;
  /** Such a new one brings the list back to its end: what somebody wrote themselves. */
  isOwn?: (item: T) => boolean;
}

/** So many rows come and go together. */
const PAGE = 25;
/** How high a row is, in pixels, as long as nobody has seen it. */
const GUESS = 60;

type RowProps<T> = Pick<Props<T>, 'row'> & { item: T; above: T | undefined };
const Content = <T,>({ item, above, row }: RowProps<T>) => <>{row(item, above)}</>;

function Row<T>({ item, above, row }: RowProps<T>) {
  const place = useRef<HTMLLIElement>(null);
  // A remote control reads on from row to row.
  useLayoutEffect(() => {
    const element = place.current as HTMLElement;
    element.tabIndex = element.querySelector('button, a') ? -1 : 0;
  }, [item]);
  const content = useMemo(() => <Content item={item} above={above} row={row} />, [item, above, row]);
  return <li ref={place}>{content}</li>;
}

/**
 * Rows of any height, of which the newest are at the end: there it opens and there it stays, unless somebody has
 * scrolled up. It counts from its end, so what lies above may take its height when it comes in sight.
 */
export function GrowingList<T>({ label, items, row, isOwn }: Props<T>) {
  const scroller = useRef<HTMLDivElement>(null);
  const heights = useRef<number[]>([]);
  const count = Math.ceil(items.length / PAGE);
  /** The pages that are drawn: those in sight, and as much above and below. */
  const drawn = useSignal({ from: count - 2, to: count });
  const { from, to } = drawn.value;
  const seen = useRef(items.length);

  const heightOf = (page: number) =>
    heights.current[page] ?? Math.min(PAGE, items.length - page * PAGE) * GUESS;
  const gap = (first: number, end: number) => {
    let height = 0;
    for (let page = first; page < end; page++) height += heightOf(page);
    return <div style={{ height: `${height}px` }} />;
  };

  const look = () => {
    const element = scroller.current as HTMLElement;
    for (const page of element.querySelectorAll('ul'))
      heights.current[Number(page.dataset.page)] = page.getBoundingClientRect().height;
    const below = -element.scrollTop - element.clientHeight;
    const above = -element.scrollTop + 2 * element.clientHeight;
    const now = { from: count, to: count };
    for (let height = 0; now.from > 0 && height < above; ) {
      now.from--;
      height += heightOf(now.from);
      if (height < below) now.to = now.from;
    }
    if (now.from !== from || now.to !== to) drawn.value = now;
  };
  useLayoutEffect(look, [count]);
  useLayoutEffect(() => {
    if (isOwn && items.slice(seen.current).some(isOwn)) scroller.current?.scrollTo(0, 0);
    seen.current = items.length;
  }, [items]);

  const pages = [];
  for (let page = Math.max(0, from); page < Math.min(to, count); page++) {
    const first = page * PAGE;
    pages.push(
      <ul key={page} data-page={page}>
        {items.slice(first, first + PAGE).map((item, at) => (
          <Row key={at} item={item} above={items[first + at - 1]} row={row} />
        ))}
      </ul>,
    );
  }
  return (
    <div ref={scroller} class={styles.scroller} onScroll={look}>
      <div role="log" aria-label={label} class={styles.list}>
        {gap(0, from)}
        {pages}
        {gap(to, count)}
      </div>
    </div>
  );
}
