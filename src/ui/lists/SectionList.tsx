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
import { type Key, layOut, type Section, sectionIndexAt } from './sections';
import { useDragging } from './useDragging';

export interface ListProps<T> {
  sections: readonly Section<T>[];
  keyOf: (item: T) => Key;
  /** Asked again for a row only when its item changes, a signal that it read, or this function itself. */
  row: (item: T) => ComponentChildren;
  /** All rows are this high, in `dh`. */
  rowHeight: number;
  headerHeight?: number;
  /** Where the lines between rows begin, in `dw`: below their texts. */
  lineFrom?: number;
  /** Heads open and close their sections. */
  canFold?: boolean;
  /** The titles as a bar of letters at the right edge. */
  hasIndexBar?: boolean;
}

/** Rows drawn above and below what is in sight, so that the focus always finds its next one. */
const SPARE_ROWS = 10;
/** The list is drawn anew each time that it moved by so many rows. */
const ROWS_A_STEP = 5;

/** What is out of sight. Room of its own, not a margin, lets a browser hold what people see while rows come above. */
const Gap = ({ height }: { height: number }) =>
  height > 0 ? <div style={{ height: `${height}px` }} /> : null;

/** A list in what scrolls around it, drawn only where it is in sight. Sections have heads that stay at the top. */
export function SectionList<T>(props: ListProps<T>) {
  const { sections, keyOf, row, rowHeight, headerHeight = 33, lineFrom = 16, canFold, hasIndexBar } = props;
  const list = useRef<HTMLDivElement>(null);
  const rowPixels = rowHeight * units.value.dh;
  const headPixels = headerHeight * units.value.dh;
  const step = rowPixels * ROWS_A_STEP;
  const spare = rowPixels * SPARE_ROWS;
  const folded = useSignal<ReadonlySet<Key>>(new Set());
  const places = useMemo(
    () => layOut(sections, folded.value, headPixels, rowPixels),
    [sections, folded.value, headPixels, rowPixels],
  );
  /** How far the list has gone above the upper edge, in whole steps; unknown until it has been painted once. */
  const gone = useSignal<number | undefined>(undefined);
  /** The section at the upper edge. */
  const current = useSignal(0);
  /** How many sections have begun above that edge: their heads have left their places, if there is room to go. */
  const begun = useSignal(0);

  /** What fits in whole may still be on its way into sight. */
  const top = () => {
    const element = list.current as HTMLElement;
    const port = scrollerOf(element);
    return port ? port.getBoundingClientRect().top - element.getBoundingClientRect().top : 0;
  };
  useEffect(() => {
    const measure = () => {
      if (!list.current?.getClientRects().length) return;
      const above = top();
      gone.value = Math.floor(above / step) * step;
      current.value = sectionIndexAt(places, above);
      begun.value = current.value + (above > (places[current.value]?.top ?? 0) + 1 ? 1 : 0);
    };
    measure();
    const abortController = new AbortController();
    const { signal } = abortController;
    document.addEventListener('scroll', measure, { capture: true, passive: true, signal });
    // Keys held down come faster than scroll events.
    list.current?.addEventListener('focusin', measure, { signal });
    return () => abortController.abort();
  }, [places, step]);

  // A browser holds what people see only once the list has moved; a remote control has to see what it presses.
  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (isTv.value && list.current?.contains(focused)) focused?.scrollIntoView({ block: 'nearest' });
  }, [places]);

  const { held, grab } = useDragging(list, places, keyOf, rowPixels);
  const scrollTo = (index: number) =>
    scrollerOf(list.current)?.scrollBy(0, (places[index]?.top ?? 0) - top());
  const fold = (index: number, key: Key) => {
    if (index < begun.value) scrollTo(index);
    const others = new Set(folded.value);
    if (!others.delete(key)) others.add(key);
    folded.value = others;
  };

  const firstInSight = () => {
    const edge = list.current!.getBoundingClientRect().top + top() + headPixels - 1;
    const rows = [...list.current!.querySelectorAll('li')];
    return rows.filter((row) => row.getBoundingClientRect().top >= edge).flatMap(controlsOf)[0];
  };
  /** Right leads from any row to the letters, at whatever height they stand, and left back to the list. */
  const crossOver = (event: KeyboardEvent) => {
    const from = event.target as Element;
    const row = from.closest('li');
    const letter = list.current?.querySelector<HTMLElement>('nav [aria-current=true]');
    let next: HTMLElement | undefined;
    if (event.key === 'ArrowRight' && row && controlsOf(row).pop() === from) next = letter ?? undefined;
    if (event.key === 'ArrowLeft' && from.closest('nav')) next = firstInSight();
    if (!next) return;
    event.preventDefault();
    focusOn(next);
  };

  // What can be seen comes first, and all else with the next frame.
  const from = (gone.value ?? 0) - spare;
  const to = (gone.value ?? 0) + window.innerHeight + (gone.value === undefined ? 0 : step + spare);
  const first = sectionIndexAt(places, from);
  const drawn = places.slice(first).filter(({ top }) => top < to);
  const end = places[places.length - 1]?.end ?? 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its keys belong to the rows
    <div
      ref={list}
      class={`${styles.list} ${hasIndexBar ? styles.indexed : ''}`}
      style={{
        '--head': `${headPixels}px`,
        '--row-line': `calc(var(--gutter) + ${(lineFrom - 16) * units.value.dw}px)`,
      }}
      onKeyDown={hasIndexBar ? crossOver : undefined}
    >
      {hasIndexBar && (
        <SectionIndexBar
          labels={sections.map(({ title }) => title ?? '')}
          selectedIndex={current.value}
          onSelect={scrollTo}
        />
      )}
      <Gap height={drawn[0]?.top ?? 0} />
      {drawn.map((place, at) => {
        const { key, section, items, start } = place;
        const rowAt = (y: number) => Math.max(0, Math.min(items.length, Math.floor((y - start) / rowPixels)));
        const index = first + at;
        return (
          <section key={key}>
            {section.title && (
              <SectionHead
                {...section}
                height={headerHeight}
                isStuck={index < begun.value && items.length > 0}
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
              held={held?.section === key ? held : undefined}
              grab={grab}
            />
          </section>
        );
      })}
      <Gap height={end - (drawn[drawn.length - 1]?.end ?? 0)} />
    </div>
  );
}
