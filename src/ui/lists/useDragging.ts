import { batch, useSignal } from '@preact/signals';
import type { RefObject, TargetedPointerEvent } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { scrollerOf } from '../focus/scroller';
import { suppressClick } from '../moving/suppressClick';
import { type Key, type SectionLayout, slotAt } from './sections';

/** A row that is being dragged, and how far below the top of the list it is, in pixels. */
export interface DraggedRow {
  section: Key;
  row: Key;
  top: number;
}

/** A finger takes a row along after it has held it for so long, in milliseconds. */
const LONG_PRESS_MS = 400;
/** Whoever moved less, in pixels, wanted to press. */
const PRESS = 6;
/** Closer to the edge of what scrolls, in pixels, the list moves on. */
const EDGE = 50;

/** Lets rows be dragged to another place, by a mouse at once, by a finger that holds one. Others may come and go. */
export function useDragging<T>(
  list: RefObject<HTMLElement | null>,
  places: readonly SectionLayout<T>[],
  keyOf: (item: T) => Key,
  rowPixels: number,
) {
  const held = useSignal<DraggedRow>();
  const now = useRef(places);
  now.current = places;
  const canMove = places.some(({ section }) => section.onMove);

  useEffect(() => {
    if (!canMove) return undefined;
    const element = list.current as HTMLElement;
    const abortController = new AbortController();
    const { signal } = abortController;
    const dontScroll = (event: TouchEvent) => held.value && event.preventDefault();
    element.addEventListener('touchmove', dontScroll, { passive: false, signal });
    return () => abortController.abort();
  }, [canMove]);

  const drop = ({ section, row, top }: DraggedRow) => {
    const place = now.current.find(({ key }) => key === section);
    const index = place?.items.findIndex((item) => keyOf(item) === row) ?? -1;
    if (!place || index < 0) return;
    const slot = slotAt(place, top, rowPixels);
    const before = place.items[slot < index ? slot : slot + 1];
    if (slot !== index) place.section.onMove?.(row, before === undefined ? undefined : keyOf(before));
  };

  const grab = (event: TargetedPointerEvent<HTMLElement>, section: Key, row: Key) => {
    const { button, pointerType, clientX, clientY, currentTarget } = event;
    if (button || held.value) return;
    const element = list.current as HTMLElement;
    const scroller = scrollerOf(element);
    const grip = clientY - currentTarget.getBoundingClientRect().top;
    const abortController = new AbortController();
    const { signal } = abortController;
    let y = clientY;
    const follow = () => {
      if (signal.aborted) return;
      const { top = y, bottom = y } = scroller?.getBoundingClientRect() ?? {};
      scroller?.scrollBy(0, (Math.min(0, y - top - EDGE) + Math.max(0, y - bottom + EDGE)) / 4);
      held.value = { section, row, top: y - grip - element.getBoundingClientRect().top };
      requestAnimationFrame(follow);
    };
    const release = () => {
      abortController.abort();
      if (held.value) suppressClick();
      held.value = undefined;
    };
    const move = (event: PointerEvent) => {
      y = event.clientY;
      if (held.value || Math.hypot(event.clientX - clientX, y - clientY) <= PRESS) return;
      if (pointerType === 'mouse') follow();
      else release();
    };
    const up = () =>
      batch(() => {
        if (held.value) drop(held.value);
        release();
      });
    if (pointerType !== 'mouse') clock.after(LONG_PRESS_MS, follow, signal);
    window.addEventListener('pointermove', move, { signal });
    window.addEventListener('pointerup', up, { signal });
    window.addEventListener('pointercancel', release, { signal });
    // The browser's own drag of a picture, and its menu after a long press.
    for (const own of ['dragstart', 'contextmenu'])
      currentTarget.addEventListener(own, (event) => event.preventDefault(), { signal });
  };
  return { held: held.value, grab };
}
