import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import styles from './GrowingList.module.css';

interface Props<T> {
  label: string;
  /** New items are at the end. */
  items: readonly T[];
  /**
   * Renders an item. `above` is the previous one. Called again only if one of these items, the function itself, or a
   * signal that it has read changes.
   */
  row: (item: T, above: T | undefined) => ComponentChildren;
  /** A new item of this kind scrolls the list to its end, for example the user's own message. */
  isOwn?: (item: T) => boolean;
}

/** This many rows are rendered and removed together. */
const PAGE_SIZE = 25;
/** The assumed height of a row that was never rendered, in pixels. */
const ESTIMATED_HEIGHT = 60;

type RowProps<T> = Pick<Props<T>, 'row'> & { item: T; above: T | undefined };
const Content = <T,>({ item, above, row }: RowProps<T>) => <>{row(item, above)}</>;

function Row<T>({ item, above, row }: RowProps<T>) {
  const listItem = useRef<HTMLLIElement>(null);
  // A row without controls gets the focus itself, so that arrow keys scroll through the list row by row.
  useLayoutEffect(() => {
    const element = listItem.current as HTMLElement;
    element.tabIndex = element.querySelector('button, a') ? -1 : 0;
  }, [item]);
  const content = useMemo(() => <Content item={item} above={above} row={row} />, [item, above, row]);
  return <li ref={listItem}>{content}</li>;
}

/**
 * A virtualized list with rows of any height, such as a chat. It opens at its end and stays there, unless the user
 * scrolls up. The scroll position counts from the end, so the list doesn't jump when rows above get their real height.
 */
export function GrowingList<T>({ label, items, row, isOwn }: Props<T>) {
  const scroller = useRef<HTMLDivElement>(null);
  const heights = useRef<number[]>([]);
  const count = Math.ceil(items.length / PAGE_SIZE);
  /** The rendered pages: those in view, and one screen above and below. */
  const rendered = useSignal({ from: count - 2, to: count });
  const { from, to } = rendered.value;
  const lastLength = useRef(items.length);

  const heightOf = (page: number) =>
    heights.current[page] ?? Math.min(PAGE_SIZE, items.length - page * PAGE_SIZE) * ESTIMATED_HEIGHT;
  const gap = (first: number, end: number) => {
    let height = 0;
    for (let page = first; page < end; page++) height += heightOf(page);
    return <div style={{ height: `${height}px` }} />;
  };

  const update = () => {
    const element = scroller.current as HTMLElement;
    for (const page of element.querySelectorAll('ul'))
      heights.current[Number(page.dataset.page)] = page.getBoundingClientRect().height;
    const below = -element.scrollTop - element.clientHeight;
    const above = -element.scrollTop + 2 * element.clientHeight;
    const next = { from: count, to: count };
    for (let height = 0; next.from > 0 && height < above; ) {
      next.from--;
      height += heightOf(next.from);
      if (height < below) next.to = next.from;
    }
    if (next.from !== from || next.to !== to) rendered.value = next;
  };
  useLayoutEffect(update, [count]);
  useLayoutEffect(() => {
    if (isOwn && items.slice(lastLength.current).some(isOwn)) scroller.current?.scrollTo(0, 0);
    lastLength.current = items.length;
  }, [items]);

  const pages = [];
  for (let page = Math.max(0, from); page < Math.min(to, count); page++) {
    const first = page * PAGE_SIZE;
    pages.push(
      <ul key={page} data-page={page}>
        {items.slice(first, first + PAGE_SIZE).map((item, at) => (
          <Row key={at} item={item} above={items[first + at - 1]} row={row} />
        ))}
      </ul>,
    );
  }
  return (
    <div ref={scroller} class={styles.scroller} onScroll={update}>
      <div role="log" aria-label={label} class={styles.list}>
        {gap(0, from)}
        {pages}
        {gap(to, count)}
      </div>
    </div>
  );
}
