import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { units } from '../../core/screen';
import { moveFocus } from '../focus/arrowKeys';
import { followTouch } from './followTouch';
import styles from './Wheel.module.css';

interface Props {
  /** The accessible name, for example 年. */
  label: string;
  items: readonly string[];
  index: number;
  /**
   * The parent component accepts the item by passing its `index`. Otherwise, the wheel turns back. `isByKey` is true if
   * the user has pressed a key, which turns the wheel by one item.
   */
  onChange: (index: number, isByKey: boolean) => void;
  /** By touch and mouse, the first item follows the last one. */
  loops?: boolean;
  /** Shown beside the chosen item, for example 小时. */
  unit?: string;
}

const ITEM_HEIGHT = 40;
/** The wheel has stopped when it hasn't scrolled for this time. */
const STOPPED_AFTER_MS = 120;
/** The user can't turn a wheel by more items without stopping. */
const MAX_TURN = 100;

/**
 * A wheel picker. The item in the middle is chosen. The user turns the wheel by touch, by mouse or by the up and down
 * keys. At an end, the next key press moves the focus, but a held key doesn't.
 */
export function Wheel({ label, items, index, onChange, loops, unit }: Props) {
  const wheel = useRef<HTMLDivElement>(null);
  const stopTimer = useRef(() => {});
  const isTouched = useRef(false);
  const currentIndex = useRef(index);
  currentIndex.current = index;
  /** Changes each time the wheel stops, so that it turns back if the parent component has rejected the item. */
  const stops = useSignal(0);
  /** How far the wheel has scrolled. It can't be measured while another page covers the wheel. */
  const scrolled = useRef(0);
  const height = ITEM_HEIGHT * units.value.dh;
  // A looping wheel has many copies of its items. When it stops, it returns to the copy in the middle.
  const copiesAbove = loops ? Math.ceil(MAX_TURN / items.length) : 0;
  const shown = Array.from({ length: 2 * copiesAbove + 1 }, () => items).flat();
  const position = copiesAbove * items.length + index;

  useLayoutEffect(() => {
    const element = wheel.current as HTMLElement;
    scrolled.current = position * height;
    if (Math.abs(element.scrollTop - scrolled.current) > 1) element.scrollTop = scrolled.current;
    return () => stopTimer.current();
  }, [position, height, stops.value]);

  const choose = (next: number, isByKey = false) => next !== index && onChange(next, isByKey);
  // Renewed with each rendering, because another wheel may have changed the value while this one was turning.
  const onStop = useRef(() => {});
  onStop.current = () => {
    if (!wheel.current) return;
    const at = Math.round(scrolled.current / height);
    choose(Math.min(at, shown.length - 1) % items.length);
    stops.value++;
  };
  const waitForStop = () => {
    stopTimer.current();
    if (isTouched.current) return;
    const timer = new AbortController();
    stopTimer.current = () => timer.abort();
    const stop = () => {
      timer.abort();
      onStop.current();
    };
    clock.after(STOPPED_AFTER_MS, stop, timer.signal);
    // If the user presses 确定 while the wheel is turning, the item in the middle counts.
    document.addEventListener('pointerdown', stop, { capture: true, signal: timer.signal });
  };
  const onTouchStart = (event: TouchEvent) => {
    isTouched.current = true;
    stopTimer.current();
    followTouch(event, () => {
      isTouched.current = false;
      waitForStop();
    });
  };
  const turnByKey = (event: KeyboardEvent) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    if (items[index + step]) choose(index + step, true);
    // Waits until the wheel has been rendered again. If `index` is the same as before, there is no further item.
    queueMicrotask(() => {
      if (currentIndex.current === index && !event.repeat) moveFocus(step < 0 ? 'up' : 'down');
    });
  };

  return (
    <div class={styles.column}>
      <div
        ref={wheel}
        class={styles.wheel}
        role="spinbutton"
        tabIndex={0}
        aria-label={label}
        aria-valuenow={index}
        aria-valuemin={0}
        aria-valuemax={items.length - 1}
        aria-valuetext={items[index]}
        onScroll={({ currentTarget }) => {
          scrolled.current = currentTarget.scrollTop;
          waitForStop();
        }}
        onTouchStart={onTouchStart}
        onKeyDown={turnByKey}
      >
        {shown.map((item, at) => (
          <div
            key={at}
            class={`${styles.item} ${at === position ? styles.chosen : ''}`}
            aria-hidden="true"
            onClick={() => choose(at % items.length)}
          >
            {item}
          </div>
        ))}
      </div>
      {unit && (
        <span class={styles.unit} aria-hidden="true">
          {unit}
        </span>
      )}
    </div>
  );
}

/** Several wheels side by side. */
export const Wheels = ({ children }: { children: ComponentChildren }) => (
  <div class={styles.wheels}>{children}</div>
);
