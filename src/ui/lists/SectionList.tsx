import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { units } from '../../core/screen';
import { scrollerOf } from '../focus/scroller';
import { SectionIndexBar } from './SectionIndexBar';
import styles from './SectionList.module.css';

export interface Section<T> {
  /** Stays in sight above its rows; none for a plain list. */
  title?: string;
  items: readonly T[];
}

interface Props<T> {
  sections: readonly Section<T>[];
  keyOf: (item: T) => string | number;
  row: (item: T, index: number) => ComponentChildren;
  /** All rows are this high, in `dh`. */
  rowHeight: number;
  headerHeight?: number;
  /** The titles as a bar of letters at the right edge. */
  hasIndexBar?: boolean;
}

/** Rows drawn above and below what is in sight, so that the focus always finds its next one. */
const SPARE_ROWS = 10;
/** The list is drawn anew each time that it moved by so many rows. */
const ROWS_A_STEP = 5;

export const SectionHeader = ({ title, height = 33 }: { title: string; height?: number }) => (
  <h2 class={styles.header} style={{ height: `calc(${height} * var(--dh))` }}>
    {title}
  </h2>
);

/**
 * A list in what scrolls around it, drawn only where it is in sight. Sections have headers that stay at the top.
 */
export function SectionList<T>(props: Props<T>) {
  const { sections, keyOf, row, rowHeight, headerHeight = 33, hasIndexBar } = props;
  const list = useRef<HTMLDivElement>(null);
  const rowPixels = rowHeight * units.value.dh;
  const headerPixels = headerHeight * units.value.dh;
  const step = rowPixels * ROWS_A_STEP;
  /** How far the list has gone above the window's upper edge, in whole steps. */
  const gone = useSignal(0);
  const current = useSignal(0);

  useEffect(() => {
    const measure = () => {
      const element = list.current as HTMLElement;
      if (!element.getClientRects().length) return;
      gone.value = Math.floor(-element.getBoundingClientRect().top / step) * step;
      if (hasIndexBar) current.value = sectionAtTop(element);
    };
    measure();
    const life = new AbortController();
    const { signal } = life;
    document.addEventListener('scroll', measure, { capture: true, passive: true, signal });
    // Keys held down come faster than scroll events.
    list.current?.addEventListener('focusin', measure, { signal });
    return () => life.abort();
  }, [step, hasIndexBar, gone, current]);

  let top = 0;
  const drawn = sections.map(({ title, items }, index) => {
    const start = top + (title ? headerPixels : 0);
    top = start + items.length * rowPixels;
    const rowAt = (y: number) => Math.max(0, Math.min(items.length, Math.floor((y - start) / rowPixels)));
    const from = rowAt(gone.value - SPARE_ROWS * rowPixels);
    const to = rowAt(gone.value + step + window.innerHeight + SPARE_ROWS * rowPixels);
    return (
      <section key={title ?? index} data-section>
        {title && <SectionHeader title={title} height={headerHeight} />}
        <ul
          class={styles.rows}
          style={{ height: `${items.length * rowPixels}px`, paddingTop: `${from * rowPixels}px` }}
        >
          {items.slice(from, to).map((item, at) => (
            <li key={keyOf(item)} style={{ height: `${rowPixels}px` }}>
              {row(item, from + at)}
            </li>
          ))}
        </ul>
      </section>
    );
  });

  return (
    <div ref={list}>
      {hasIndexBar && (
        <SectionIndexBar
          labels={sections.map(({ title }) => title ?? '')}
          selectedIndex={current.value}
          onSelect={(index) => sectionsOf(list.current as HTMLElement)[index]?.scrollIntoView()}
        />
      )}
      {drawn}
    </div>
  );
}

const sectionsOf = (list: HTMLElement) => [...list.querySelectorAll<HTMLElement>(':scope > [data-section]')];

/** The last section that begins at or above the place where headers stay. */
function sectionAtTop(list: HTMLElement): number {
  const sections = sectionsOf(list);
  const port = scrollerOf(list)?.getBoundingClientRect().top ?? 0;
  const below = sections.findIndex((section) => section.getBoundingClientRect().top > port + 1);
  return Math.max(0, (below < 0 ? sections.length : below) - 1);
}
