import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { clock } from '../../core/clock';
import styles from './Slider.module.css';

interface Props {
  label: string;
  /** Changes by itself while a recording is played. */
  value: number;
  max: number;
  /** The change by one press of the left or right key. A held key gets faster. */
  step: number;
  /** Called when the thumb is released. */
  onChange: (value: number) => void;
  /** Formats a value. Shown while the user moves the thumb. */
  text: (value: number) => string;
  /** Up to which value the recording has been loaded. */
  loaded?: number;
  disabled?: boolean;
}

/** The thumb counts as released when no key was pressed for this time. */
const KEY_RELEASE_MS = 500;

/** Chooses a value between 0 and `max` by touch, mouse or keys. */
export function Slider({ label, value, max, step, onChange, text, loaded = 0, disabled }: Props) {
  /** The value that the user has chosen, until the `value` prop has changed as well. */
  const chosen = useSignal<number | undefined>(undefined);
  const isHeld = useSignal(false);
  const stopTimer = useRef(() => {});
  const repeats = useRef(0);
  const shown = Math.min(max, chosen.value ?? value);
  const fraction = (part: number) => (max ? Math.min(1, part / max) : 0);

  useLayoutEffect(() => {
    if (!isHeld.value) chosen.value = undefined;
  }, [value]);
  useLayoutEffect(() => () => stopTimer.current(), []);

  const hold = (next: number) => {
    stopTimer.current();
    chosen.value = next;
    isHeld.value = true;
  };
  const release = () => {
    if (!isHeld.value) return;
    isHeld.value = false;
    onChange(chosen.value ?? value);
  };
  const moveByKey = (event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction) return;
    repeats.current = event.repeat ? repeats.current + 1 : 0;
    const change = direction * step * Math.ceil((repeats.current + 1) / 10);
    const next = Math.max(0, Math.min(max, shown + change));
    // At an end, the next key press moves the focus. A held key doesn't.
    if (next === shown && !event.repeat) return;
    event.preventDefault();
    hold(next);
    stopTimer.current = clock.after(KEY_RELEASE_MS, release);
  };

  return (
    <div class={styles.slider} style={{ '--at': fraction(shown), '--loaded': fraction(loaded) }}>
      <input
        type="range"
        aria-label={label}
        aria-valuetext={text(shown)}
        max={max}
        step="any"
        value={shown}
        disabled={disabled}
        onInput={({ currentTarget }) => hold(currentTarget.valueAsNumber)}
        onChange={release}
        // The browser reports no change if the user has moved the thumb back to where it was.
        onLostPointerCapture={release}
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
