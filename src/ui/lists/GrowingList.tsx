import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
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
  /** The pages in sight or close to it. */
  const near = useSignal<ReadonlySet<number>>(new Set());
  const heights = useRef(new Map<number, number>());
  const count = Math.ceil(items.length / PAGE);
  const last = items[items.length - 1];

  useEffect(() => {
    const root = scroller.current as HTMLElement;
    const sight = new IntersectionObserver(
      (entries) => {
        const now = new Set(near.value);
        for (const { target, isIntersecting, boundingClientRect } of entries) {
          const page = Number((target as HTMLElement).dataset.page);
          if (isIntersecting) now.add(page);
          else if (now.delete(page)) heights.current.set(page, boundingClientRect.height);
        }
        near.value = now;
      },
      { root, rootMargin: '100% 0px' },
    );
    for (const page of root.querySelectorAll('[data-page]')) sight.observe(page);
    return () => sight.disconnect();
  }, [count]);
  useLayoutEffect(() => {
    if (last && isOwn?.(last)) scroller.current?.scrollTo(0, 0);
  }, [last]);

  return (
    <div ref={scroller} class={styles.scroller}>
      <div role="log" aria-label={label} class={styles.list}>
        {Array.from({ length: count }, (_, page) => {
          const from = page * PAGE;
          const rows = items.slice(from, from + PAGE);
          const isDrawn = near.value.has(page) || page >= count - 2;
          const height = heights.current.get(page) ?? rows.length * GUESS;
          return (
            <ul key={page} data-page={page} style={isDrawn ? undefined : { height: `${height}px` }}>
              {isDrawn &&
                rows.map((item, at) => <Row key={at} item={item} above={items[from + at - 1]} row={row} />)}
            </ul>
          );
        })}
      </div>
    </div>
  );
}
