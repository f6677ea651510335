import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { units } from '../../core/screen';
import { moveFocus } from '../focus/arrowKeys';
import styles from './Wheel.module.css';

interface Props {
  /** Its name: 年, 月, 日. */
  label: string;
  items: readonly string[];
  index: number;
  /** The owner may as well leave it where it was, or put it elsewhere. */
  onChange: (index: number) => void;
  /** Goes on with the first item after the last, by finger and mouse. */
  loops?: boolean;
  /** Stands beside the chosen item and stays there: 小时. */
  unit?: string;
}

const ITEM_HEIGHT = 40;
/** It rests when it hasn't moved for so long, in milliseconds. */
const RESTS_AFTER = 120;
/** Further than that nobody turns a wheel at once. */
const FURTHEST = 100;

/**
 * A wheel of choices, turned by finger, mouse or the up and down keys. A key that can't turn it further stops there
 * while it is held, and moves the focus on when it is pressed anew. The item in the middle is chosen.
 */
export function Wheel({ label, items, index, onChange, loops, unit }: Props) {
  const wheel = useRef<HTMLDivElement>(null);
  const waiting = useRef(() => {});
  const touched = useRef(false);
  const stands = useRef(index);
  stands.current = index;
  const rests = useSignal(0);
  const height = ITEM_HEIGHT * units.value.dh;
  // One that loops holds its items many times, and returns to the middle ones whenever it rests.
  const roundsAside = loops ? Math.ceil(FURTHEST / items.length) : 0;
  const shown = Array.from({ length: 2 * roundsAside + 1 }, () => items).flat();
  const place = roundsAside * items.length + index;

  useLayoutEffect(() => {
    const element = wheel.current as HTMLElement;
    if (Math.abs(element.scrollTop - place * height) > 1) element.scrollTop = place * height;
    return () => waiting.current();
  }, [place, height, rests.value]);

  const choose = (next: number) => next !== index && onChange(next);
  const rest = () => {
    if (!wheel.current) return;
    const at = Math.round(wheel.current.scrollTop / height);
    choose(Math.min(at, shown.length - 1) % items.length);
    rests.value++;
  };
  const restSoon = () => {
    waiting.current();
    if (touched.current) return;
    const pause = new AbortController();
    waiting.current = () => pause.abort();
    const restNow = () => {
      pause.abort();
      rest();
    };
    clock.after(RESTS_AFTER, restNow, pause.signal);
    // Whatever is pressed meanwhile goes by what stands in the middle.
    document.addEventListener('pointerdown', restNow, { capture: true, signal: pause.signal });
  };
  const touch = (isTouched: boolean) => () => {
    touched.current = isTouched;
    restSoon();
  };
  const turnByKey = (event: KeyboardEvent) => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    if (items[index + step]) choose(index + step);
    // Drawn anew by then, if the owner let it turn.
    queueMicrotask(() => {
      if (stands.current === index && !event.repeat) moveFocus(step < 0 ? 'up' : 'down');
    });
  };

  return (
    <div class={styles.place}>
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
        onScroll={restSoon}
        onTouchStart={touch(true)}
        onTouchEnd={touch(false)}
        onTouchCancel={touch(false)}
        onKeyDown={turnByKey}
      >
        {shown.map((item, at) => (
          <div
            key={at}
            class={`${styles.item} ${at === place ? styles.chosen : ''}`}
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
