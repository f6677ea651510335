import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import styles from './Slider.module.css';

interface Props {
  label: string;
  /** May go on by itself, as what is played does. */
  value: number;
  max: number;
  /** What one press of the left or right key is worth; a held key gets faster. */
  step: number;
  /** Told once it was let go. */
  onChange: (value: number) => void;
  /** How a value reads; shown while it is moved. */
  text: (value: number) => string;
  /** How much is there already, of what is still loading. */
  loaded?: number;
  disabled?: boolean;
}

/** The keys have let go when none was pressed for so long, in milliseconds. */
const KEYS_REST = 500;

/** A place between 0 and `max`, chosen by finger, mouse or keys. */
export function Slider({ label, value, max, step, onChange, text, loaded = 0, disabled }: Props) {
  const asked = useSignal<number | undefined>(undefined);
  const isHeld = useSignal(false);
  const waiting = useRef(() => {});
  const repeats = useRef(0);
  const shown = Math.min(max, asked.value ?? value);
  const share = (part: number) => (max ? Math.min(1, part / max) : 0);

  // What was asked for is shown until the value has followed.
  useLayoutEffect(() => {
    if (!isHeld.value) asked.value = undefined;
  }, [value]);
  useLayoutEffect(() => () => waiting.current(), []);

  const hold = (next: number) => {
    waiting.current();
    asked.value = next;
    isHeld.value = true;
  };
  const letGo = () => {
    isHeld.value = false;
    onChange(asked.value ?? value);
  };
  const moveByKey = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction) return;
    repeats.current = event.repeat ? repeats.current + 1 : 0;
    const way = direction * step * Math.ceil((repeats.current + 1) / 10);
    const next = Math.max(0, Math.min(max, shown + way));
    // At its ends a key that is pressed anew moves the focus on.
    if (next === shown && !event.repeat) return;
    event.preventDefault();
    hold(next);
    waiting.current = clock.after(KEYS_REST, letGo);
  };

  return (
    <div class={styles.slider} style={{ '--at': share(shown), '--loaded': share(loaded) }}>
      <input
        type="range"
        aria-label={label}
        aria-valuetext={text(shown)}
        max={max}
        step="any"
        value={shown}
        disabled={disabled}
        onInput={({ currentTarget }) => hold(currentTarget.valueAsNumber)}
        onChange={letGo}
        onKeyDown={moveByKey}
      />
      {isHeld.value && (
        <span class={styles.text} aria-hidden="true">
          {text(shown)}
        </span>
      )}
    </div>
  );
}
