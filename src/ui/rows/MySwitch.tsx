import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { isRefused } from '../../core/result';
import styles from './MySwitch.module.css';

/**
 * What a switch does with a new position. Answering `false` or a failed result refuses it, and so does throwing; a
 * promise may take its time.
 */
export type SwitchChange = (on: boolean) => unknown;

/** The new value may come later than the answer, as a push does: so long is it waited for, in milliseconds. */
const WAITS_FOR_VALUE = 1000;

/**
 * The position shown, and how to flip it. The truth stays with the owner: the asked position is shown until the
 * value has followed, it is refused, or the value stays as it is after all.
 */
export function useSwitch(switchOn: boolean, change: SwitchChange): [on: boolean, flip: () => Promise<void>] {
  const asked = useSignal<{ on: boolean } | undefined>(undefined);
  useLayoutEffect(() => {
    if (asked.value?.on === switchOn) asked.value = undefined;
  }, [switchOn]);
  const on = asked.value?.on ?? switchOn;
  const flip = async () => {
    const mine = { on: !on };
    asked.value = mine;
    try {
      if (!isRefused(await change(mine.on))) await clock.sleep(WAITS_FOR_VALUE);
    } finally {
      if (asked.value === mine) asked.value = undefined;
    }
  };
  return [on, flip];
}

/** The look alone, for who is the switch itself. */
export const SwitchTrack = ({ on }: { on: boolean }) => (
  <span class={`${styles.track} ${on ? styles.on : ''}`} aria-hidden="true" />
);

interface Props {
  label: string;
  switchOn: boolean;
  switchDisabled?: boolean;
  switchChange: SwitchChange;
}

export function MySwitch({ label, switchOn, switchDisabled, switchChange }: Props) {
  const [on, flip] = useSwitch(switchOn, switchChange);
  return (
    <button
      type="button"
      role="switch"
      class={styles.switch}
      aria-label={label}
      aria-checked={on}
      disabled={switchDisabled}
      onClick={flip}
    >
      <SwitchTrack on={on} />
    </button>
  );
}
