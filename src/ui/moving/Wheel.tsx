import { useLayoutEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import { units } from '../../core/screen';
import styles from './Wheel.module.css';

interface Props {
  /** Its name: 年, 月, 日. */
  label: string;
  items: readonly string[];
  index: number;
  onChange: (index: number) => void;
}

const ITEM_HEIGHT = 40;
/** It rests when it hasn't moved for so long, in milliseconds. */
const RESTS_AFTER = 120;

/**
 * A wheel of choices, turned by finger, mouse wheel or the up and down keys, which at its ends move the focus on.
 * The item in the middle is chosen.
 */
export function Wheel({ label, items, index, onChange }: Props) {
  const wheel = useRef<HTMLDivElement>(null);
  const waiting = useRef(() => {});
  const height = ITEM_HEIGHT * units.value.dh;

  useLayoutEffect(() => {
    const element = wheel.current as HTMLElement;
    if (Math.abs(element.scrollTop - index * height) > 1) element.scrollTop = index * height;
    return () => waiting.current();
  }, [index, height]);

  const choose = (next: number) => {
    const chosen = Math.max(0, Math.min(items.length - 1, next));
    if (chosen !== index) onChange(chosen);
  };
  const rest = () => wheel.current && choose(Math.round(wheel.current.scrollTop / height));

  return (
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
      onScroll={() => {
        waiting.current();
        waiting.current = clock.after(RESTS_AFTER, rest);
      }}
      onKeyDown={(event) => {
        const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
        if (!step || !items[index + step]) return;
        event.preventDefault();
        choose(index + step);
      }}
    >
      {items.map((item, at) => (
        <div
          key={item}
          class={`${styles.item} ${at === index ? styles.chosen : ''}`}
          aria-hidden="true"
          onClick={() => choose(at)}
        >
          {item}
        </div>
      ))}
    </div>
  );
}
