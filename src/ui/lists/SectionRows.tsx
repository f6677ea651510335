import type { ComponentChildren, TargetedPointerEvent } from 'preact';
import { useMemo } from 'preact/hooks';
import styles from './SectionRows.module.css';
import { type Key, type SectionLayout, slotAt } from './sections';
import type { DraggedRow } from './useDragging';

interface RowProps<T> {
  item: T;
  row: (item: T) => ComponentChildren;
}
const Content = <T,>({ item, row }: RowProps<T>) => <>{row(item)}</>;
/** The same element as before is not drawn again. */
const Row = <T,>({ item, row }: RowProps<T>) => useMemo(() => <Content item={item} row={row} />, [item, row]);

interface Props<T> extends Omit<RowProps<T>, 'item'> {
  place: SectionLayout<T>;
  /** Which rows are drawn. */
  from: number;
  to: number;
  keyOf: (item: T) => Key;
  rowPixels: number;
  /** The one that is being dragged. */
  held: DraggedRow | undefined;
  grab: (event: TargetedPointerEvent<HTMLElement>, section: Key, row: Key) => void;
}

/** The rows of a section, as far as they are in sight. */
export function SectionRows<T>({ place, from, to, row, keyOf, rowPixels, held, grab }: Props<T>) {
  const { items, section } = place;
  const height = `${rowPixels}px`;
  const gap = (rows: number) =>
    rows > 0 && <li aria-hidden="true" style={{ height: `${rows * rowPixels}px` }} />;
  const index = held ? items.findIndex((item) => keyOf(item) === held.row) : -1;
  const slot = held ? slotAt(place, held.top, rowPixels) : -1;
  /** The others make room for the one that is dragged. */
  const aside = (at: number) => Number(at >= slot && at < index) - Number(at > index && at <= slot);
  return (
    <ul class={styles.rows}>
      {gap(from)}
      {items.slice(from, to).map((item, drawn) => {
        const key = keyOf(item);
        const at = from + drawn;
        return (
          <li
            key={key}
            class={`${styles.row} ${index < 0 ? '' : at === index ? styles.away : styles.aside}`}
            style={{ height, transform: index < 0 ? undefined : `translateY(${aside(at) * rowPixels}px)` }}
            onPointerDown={section.onMove && ((event) => grab(event, place.key, key))}
          >
            <Row item={item} row={row} />
          </li>
        );
      })}
      {gap(items.length - to)}
      {held && index >= 0 && (
        <li aria-hidden="true" class={styles.held} style={{ height, top: `${held.top}px` }}>
          <Row item={items[index] as T} row={row} />
        </li>
      )}
    </ul>
  );
}
