import type { Signal } from '@preact/signals';
import type { ComponentChildren, TargetedPointerEvent } from 'preact';
import styles from './Draggable.module.css';
import { suppressClick } from './suppressClick';

/** A place on the screen, from 0 at the left and upper edge to 1 at the right and lower one. */
export interface Position {
  x: number;
  y: number;
}

/** A finger that moved less, in pixels, has tapped. */
const TAP = 6;

const within = (part: number) => Math.min(1, Math.max(0, part));

interface Props {
  position: Signal<Position>;
  /** Released, it jumps to the nearest corner. */
  toCorners?: boolean;
  /** Released, it goes to the nearer side. */
  toSides?: boolean;
  /** Can't be dragged for now. */
  isFixed?: boolean;
  children: ComponentChildren;
}

/** Something that people drag about; it never leaves what surrounds it, whatever size that takes. */
export function Draggable({ position, toCorners, toSides, isFixed, children }: Props) {
  const { x, y } = position.value;

  const drag = (pressed: TargetedPointerEvent<HTMLElement>) => {
    if (isFixed) return;
    const { currentTarget: thing, pointerId, clientX, clientY } = pressed;
    const around = thing.parentElement as HTMLElement;
    const room = {
      x: Math.max(1, around.clientWidth - thing.offsetWidth),
      y: Math.max(1, around.clientHeight - thing.offsetHeight),
    };
    const from = position.value;
    const held = new AbortController();
    let isDragged = false;
    const release = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      held.abort();
      if (isDragged) suppressClick();
      const { x, y } = position.value;
      if (toCorners || toSides) position.value = { x: Math.round(x), y: toCorners ? Math.round(y) : y };
    };
    const follow = (event: PointerEvent) => {
      if (event.pointerId !== pointerId) return;
      const moved = { x: event.clientX - clientX, y: event.clientY - clientY };
      isDragged ||= Math.hypot(moved.x, moved.y) > TAP;
      if (isDragged)
        position.value = { x: within(from.x + moved.x / room.x), y: within(from.y + moved.y / room.y) };
    };
    window.addEventListener('pointermove', follow, { signal: held.signal });
    window.addEventListener('pointerup', release, { signal: held.signal });
    window.addEventListener('pointercancel', release, { signal: held.signal });
  };

  return (
    <div class={styles.room}>
      <div
        class={styles.thing}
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
