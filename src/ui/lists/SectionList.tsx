import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { isTv, units } from '../../core/screen';
import { controlsOf, focusOn } from '../focus/controls';
import { scrollerOf } from '../focus/scroller';
import { SectionHead } from './SectionHead';
import { SectionIndexBar } from './SectionIndexBar';
import styles from './SectionList.module.css';
import { SectionRows } from './SectionRows';
import { type Key, layOutSections, type Section, sectionIndexAt } from './sections';
import { useDragging } from './useDragging';

export interface ListProps<T> {
  sections: readonly Section<T>[];
  keyOf: (item: T) => Key;
  /** Renders an item. Called again only if the item, this function, or a signal that it read changes. */
  row: (item: T) => ComponentChildren;
  /** The height of every row, in `dh`. */
  rowHeight: number;
  headerHeight?: number;
  /** The distance of the lines between rows from the left edge, in `dw`. */
  lineFrom?: number;
  /** A click on a head folds its section. */
  canFold?: boolean;
  /** Shows the titles of the sections as letters at the right edge. */
  hasIndexBar?: boolean;
}

/** Rows that are rendered above and below the view, so that arrow keys find the next one. */
const SPARE_ROWS = 10;
/** The list is rendered again each time it has scrolled by this many rows. */
const ROWS_PER_STEP = 5;

/** The space of rows that aren't rendered. With a margin instead, the browser's scroll anchoring wouldn't work. */
const Gap = ({ height }: { height: number }) =>
  height > 0 ? <div style={{ height: `${height}px` }} /> : null;

/** A virtualized list of sections with sticky heads. It scrolls with the element around it. */
export function SectionList<T>(props: ListProps<T>) {
  const { sections, keyOf, row, rowHeight, headerHeight = 33, lineFrom = 16, canFold, hasIndexBar } = props;
  const list = useRef<HTMLDivElement>(null);
  const rowPixels = rowHeight * units.value.dh;
  const headPixels = headerHeight * units.value.dh;
  const step = rowPixels * ROWS_PER_STEP;
  const spare = rowPixels * SPARE_ROWS;
  const folded = useSignal<ReadonlySet<Key>>(new Set());
  const places = useMemo(
    () => layOutSections(sections, folded.value, headPixels, rowPixels),
    [sections, folded.value, headPixels, rowPixels],
  );
  /** The distance that the list has scrolled, in whole steps. `undefined` until the first paint. */
  const scrolled = useSignal<number | undefined>(undefined);
  /** The section at the upper edge. */
  const current = useSignal(0);
  /** The number of sections that start above the upper edge. Their heads are sticky. */
  const startedAbove = useSignal(0);

  /** Returns how far the list has scrolled, or 0 if nothing around it can scroll. */
  const scrollTop = () => {
    const element = list.current as HTMLElement;
    const scroller = scrollerOf(element);
    return scroller ? scroller.getBoundingClientRect().top - element.getBoundingClientRect().top : 0;
  };
  useEffect(() => {
    const measure = () => {
      if (!list.current?.getClientRects().length) return;
      const above = scrollTop();
      scrolled.value = Math.floor(above / step) * step;
      current.value = sectionIndexAt(places, above);
      startedAbove.value = current.value + (above > (places[current.value]?.top ?? 0) + 1 ? 1 : 0);
    };
    measure();
    const abortController = new AbortController();
    const { signal } = abortController;
    document.addEventListener('scroll', measure, { capture: true, passive: true, signal });
    // While a key is held down, the focus moves faster than scroll events arrive.
    list.current?.addEventListener('focusin', measure, { signal });
    return () => abortController.abort();
  }, [places, step]);

  // On a TV, the focused row stays in view when rows are added above it. The browser's scroll anchoring ensures that
  // only after the list was scrolled.
  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (isTv.value && list.current?.contains(focused)) focused?.scrollIntoView({ block: 'nearest' });
  }, [places]);

  const { dragged, startDrag } = useDragging(list, places, keyOf, rowPixels);
  const scrollTo = (index: number) =>
    scrollerOf(list.current)?.scrollBy(0, (places[index]?.top ?? 0) - scrollTop());
  const fold = (index: number, key: Key) => {
    if (index < startedAbove.value) scrollTo(index);
    const others = new Set(folded.value);
    if (!others.delete(key)) others.add(key);
    folded.value = others;
  };

  const firstInView = () => {
    const edge = list.current!.getBoundingClientRect().top + scrollTop() + headPixels - 1;
    const rows = [...list.current!.querySelectorAll('li')];
    return rows.filter((row) => row.getBoundingClientRect().top >= edge).flatMap(controlsOf)[0];
  };
  /** The right key leads from any row to the letters, and the left key back to the list. */
  const moveBetweenRowsAndLetters = (event: KeyboardEvent) => {
    const from = event.target as Element;
    const row = from.closest('li');
    const letter = list.current?.querySelector<HTMLElement>('nav [aria-current=true]');
    let next: HTMLElement | undefined;
    if (event.key === 'ArrowRight' && row && controlsOf(row).pop() === from) next = letter ?? undefined;
    if (event.key === 'ArrowLeft' && from.closest('nav')) next = firstInView();
    if (!next) return;
    event.preventDefault();
    focusOn(next);
  };

  // The first paint has only the rows in view. The others follow in the next frame.
  const from = (scrolled.value ?? 0) - spare;
  const to = (scrolled.value ?? 0) + window.innerHeight + (scrolled.value === undefined ? 0 : step + spare);
  const first = sectionIndexAt(places, from);
  const rendered = places.slice(first).filter(({ top }) => top < to);
  const end = places[places.length - 1]?.end ?? 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it handles keys for its rows
    <div
      ref={list}
      class={`${styles.list} ${hasIndexBar ? styles.indexed : ''}`}
      style={{
        '--head': `${headPixels}px`,
        '--line-indent': `${(lineFrom - 16) * units.value.dw}px`,
      }}
      onKeyDown={hasIndexBar ? moveBetweenRowsAndLetters : undefined}
    >
      {hasIndexBar && (
        <SectionIndexBar
          labels={sections.map(({ title }) => title ?? '')}
          selectedIndex={current.value}
          onSelect={scrollTo}
        />
      )}
      <Gap height={rendered[0]?.top ?? 0} />
      {rendered.map((place, at) => {
        const { key, section, items, start } = place;
        const rowAt = (y: number) => Math.max(0, Math.min(items.length, Math.floor((y - start) / rowPixels)));
        const index = first + at;
        return (
          <section key={key}>
            {section.title && (
              <SectionHead
                {...section}
                height={headerHeight}
                isStuck={index < startedAbove.value && items.length > 0}
                isFolded={folded.value.has(key)}
                onFold={canFold ? () => fold(index, key) : undefined}
              />
            )}
            <SectionRows
              place={place}
              from={rowAt(from)}
              to={rowAt(to)}
              row={row}
              keyOf={keyOf}
              rowPixels={rowPixels}
              dragged={dragged?.section === key ? dragged : undefined}
              startDrag={startDrag}
            />
          </section>
        );
      })}
      <Gap height={end - (rendered[rendered.length - 1]?.end ?? 0)} />
    </div>
  );
}
