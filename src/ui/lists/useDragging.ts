import { batch, useSignal } from '@preact/signals';
import type { RefObject, TargetedPointerEvent } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { scrollerOf } from '../focus/scroller';
import { suppressClick } from '../moving/suppressClick';
import { type Key, type SectionLayout, slotAt } from './sections';

/** The row that is being dragged. `top` is its distance from the top of the list, in pixels. */
export interface DraggedRow {
  section: Key;
  row: Key;
  top: number;
}

const LONG_PRESS_MS = 400;
/** A shorter movement is a click, in pixels. */
const DRAG_DISTANCE = 6;
/** The list scrolls while the pointer is this close to its edge, in pixels. */
const SCROLL_MARGIN = 50;

/** Lets the user drag rows, by mouse at once, by touch after a long press. Other rows may change in the meantime. */
export function useDragging<T>(
  list: RefObject<HTMLElement | null>,
  places: readonly SectionLayout<T>[],
  keyOf: (item: T) => Key,
  rowPixels: number,
) {
  const dragged = useSignal<DraggedRow>();
  const currentPlaces = useRef(places);
  currentPlaces.current = places;
  const canMove = places.some(({ section }) => section.onMove);

  useEffect(() => {
    if (!canMove) return undefined;
    const element = list.current as HTMLElement;
    const abortController = new AbortController();
    const { signal } = abortController;
    const preventScrolling = (event: TouchEvent) => dragged.value && event.preventDefault();
    element.addEventListener('touchmove', preventScrolling, { passive: false, signal });
    return () => abortController.abort();
  }, [canMove]);

  const drop = ({ section, row, top }: DraggedRow) => {
    const place = currentPlaces.current.find(({ key }) => key === section);
    const index = place?.items.findIndex((item) => keyOf(item) === row) ?? -1;
    if (!place || index < 0) return;
    const slot = slotAt(place, top, rowPixels);
    const before = place.items[slot < index ? slot : slot + 1];
    if (slot !== index) place.section.onMove?.(row, before === undefined ? undefined : keyOf(before));
  };

  const startDrag = (event: TargetedPointerEvent<HTMLElement>, section: Key, row: Key) => {
    const { button, pointerType, clientX, clientY, currentTarget } = event;
    if (button || dragged.value) return;
    const element = list.current as HTMLElement;
    const scroller = scrollerOf(element);
    /** The distance of the pointer from the top of the row. */
    const offset = clientY - currentTarget.getBoundingClientRect().top;
    const abortController = new AbortController();
    const { signal } = abortController;
    let y = clientY;
    const followPointer = () => {
      if (signal.aborted) return;
      const { top = y, bottom = y } = scroller?.getBoundingClientRect() ?? {};
      scroller?.scrollBy(
        0,
        (Math.min(0, y - top - SCROLL_MARGIN) + Math.max(0, y - bottom + SCROLL_MARGIN)) / 4,
      );
      dragged.value = { section, row, top: y - offset - element.getBoundingClientRect().top };
      requestAnimationFrame(followPointer);
    };
    const release = () => {
      abortController.abort();
      if (dragged.value) suppressClick();
      dragged.value = undefined;
    };
    const move = (event: PointerEvent) => {
      y = event.clientY;
      if (dragged.value || Math.hypot(event.clientX - clientX, y - clientY) <= DRAG_DISTANCE) return;
      if (pointerType === 'mouse') followPointer();
      else release();
    };
    const up = () =>
      batch(() => {
        if (dragged.value) drop(dragged.value);
        release();
      });
    if (pointerType !== 'mouse') clock.after(LONG_PRESS_MS, followPointer, signal);
    window.addEventListener('pointermove', move, { signal });
    window.addEventListener('pointerup', up, { signal });
    window.addEventListener('pointercancel', release, { signal });
    // Otherwise the browser drags an image itself, or opens its menu after a long press.
    for (const type of ['dragstart', 'contextmenu'])
      currentTarget.addEventListener(type, (event) => event.preventDefault(), { signal });
  };
  return { dragged: dragged.value, startDrag };
}
