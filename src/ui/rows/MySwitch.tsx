import { useSignal } from '@preact/signals';
import styles from './MySwitch.module.css';

/** What a switch does with a new position; with a promise it shows that position until the promise has settled. */
export type SwitchChange = (on: boolean) => unknown;

/** The position shown, and how to flip it. The truth stays with the owner. */
export function useSwitch(switchOn: boolean, change: SwitchChange): [on: boolean, flip: () => Promise<void>] {
  const asked = useSignal<boolean | undefined>(undefined);
  const on = asked.value ?? switchOn;
  const flip = async () => {
    asked.value = !on;
    try {
      await change(!on);
    } finally {
      asked.value = undefined;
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
