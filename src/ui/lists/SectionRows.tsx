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
/** Renders a row again only if `item` or `row` has changed, because Preact skips an element that is the same object. */
const Row = <T,>({ item, row }: RowProps<T>) => useMemo(() => <Content item={item} row={row} />, [item, row]);

interface Props<T> extends Omit<RowProps<T>, 'item'> {
  place: SectionLayout<T>;
  /** The rows from index `from` up to, but without, `to` are rendered. */
  from: number;
  to: number;
  keyOf: (item: T) => Key;
  rowPixels: number;
  /** The row that is being dragged. */
  dragged: DraggedRow | undefined;
  startDrag: (event: TargetedPointerEvent<HTMLElement>, section: Key, row: Key) => void;
}

/** The rows of a section that are in view. */
export function SectionRows<T>({ place, from, to, row, keyOf, rowPixels, dragged, startDrag }: Props<T>) {
  const { items, section } = place;
  const height = `${rowPixels}px`;
  const gap = (rows: number) =>
    rows > 0 && <li aria-hidden="true" style={{ height: `${rows * rowPixels}px` }} />;
  const index = dragged ? items.findIndex((item) => keyOf(item) === dragged.row) : -1;
  const slot = dragged ? slotAt(place, dragged.top, rowPixels) : -1;
  /** By how many places a row moves to make room for the dragged one. */
  const shiftOf = (at: number) => Number(at >= slot && at < index) - Number(at > index && at <= slot);
  return (
    <ul class={styles.rows} data-uncropped>
      {gap(from)}
      {items.slice(from, to).map((item, drawn) => {
        const key = keyOf(item);
        const at = from + drawn;
        return (
          <li
            key={key}
            class={`${styles.row} ${index < 0 ? '' : at === index ? styles.away : styles.aside}`}
            style={{ height, transform: index < 0 ? undefined : `translateY(${shiftOf(at) * rowPixels}px)` }}
            onPointerDown={section.onMove && ((event) => startDrag(event, place.key, key))}
          >
            <Row item={item} row={row} />
          </li>
        );
      })}
      {gap(items.length - to)}
      {dragged && index >= 0 && (
        <li aria-hidden="true" class={styles.dragged} style={{ height, top: `${dragged.top}px` }}>
          <Row item={items[index] as T} row={row} />
        </li>
      )}
    </ul>
  );
}
