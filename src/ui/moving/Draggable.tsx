import type { Signal } from '@preact/signals';
import type { ComponentChildren, TargetedPointerEvent } from 'preact';
import styles from './Draggable.module.css';
import { suppressClick } from './suppressClick';

/** A relative position: `{ x: 0, y: 0 }` is the upper left corner, `{ x: 1, y: 1 }` the lower right one. */
export interface Position {
  x: number;
  y: number;
}

/** A shorter movement is a tap, in pixels. */
const DRAG_DISTANCE = 6;

const clamp = (value: number) => Math.min(1, Math.max(0, value));

interface Props {
  position: Signal<Position>;
  /** When released, the element moves to the nearest corner. */
  toCorners?: boolean;
  /** When released, the element moves to the left or right edge. */
  toSides?: boolean;
  /** The user can't drag the element. */
  isFixed?: boolean;
  children: ComponentChildren;
}

/** An element that the user can drag. It stays inside the element around it, also after a resize. */
export function Draggable({ position, toCorners, toSides, isFixed, children }: Props) {
  const { x, y } = position.value;

  const drag = (pressed: TargetedPointerEvent<HTMLElement>) => {
    if (isFixed) return;
    const { currentTarget: element, pointerId, clientX, clientY } = pressed;
    const area = element.parentElement as HTMLElement;
    /** How far the element can move, in pixels. */
    const range = {
      x: Math.max(1, area.clientWidth - element.offsetWidth),
      y: Math.max(1, area.clientHeight - element.offsetHeight),
    };
    const from = position.value;
    const listeners = new AbortController();
    let isDragged = false;
    const release = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      listeners.abort();
      if (isDragged) suppressClick();
      const { x, y } = position.value;
      if (toCorners || toSides) position.value = { x: Math.round(x), y: toCorners ? Math.round(y) : y };
    };
    const move = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      const moved = { x: event.clientX - clientX, y: event.clientY - clientY };
      isDragged ||= Math.hypot(moved.x, moved.y) > DRAG_DISTANCE;
      if (isDragged)
        position.value = { x: clamp(from.x + moved.x / range.x), y: clamp(from.y + moved.y / range.y) };
    };
    window.addEventListener('pointermove', move, { signal: listeners.signal });
    window.addEventListener('pointerup', release, { signal: listeners.signal });
    window.addEventListener('pointercancel', release, { signal: listeners.signal });
  };

  return (
    <div class={styles.area}>
      <div
        class={styles.element}
        data-movable
        style={{
          left: `${x * 100}%`,
          top: `${y * 100}%`,
          transform: `translate(${-x * 100}%, ${-y * 100}%)`,
        }}
        onPointerDown={drag}
      >
        {children}
      </div>
    </div>
  );
}
