import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { isRejected } from '../../core/result';
import rowStyles from './OneRowItem.module.css';
import styles from './SwitchRow.module.css';
import { type Labelled, Right, Texts } from './Texts';

export interface SwitchRow extends Labelled {
  switchOn: boolean;
  /** Answering `false` or a failed result refuses the new position, and so does throwing; a promise may take its time. */
  switchChange: (on: boolean) => unknown;
  switchDisabled?: boolean;
}

/** The new value may come later than the answer, as a push does: so long is it waited for, in milliseconds. */
const WAITS_FOR_VALUE = 1000;

/**
 * The truth stays with the owner: the asked position is shown until the value has followed, it is refused, or the value
 * stays as it is after all.
 */
export function MySwitch({ switchOn, switchChange, switchDisabled, ...texts }: SwitchRow) {
  const asked = useSignal<{ on: boolean } | undefined>(undefined);
  useLayoutEffect(() => {
    if (asked.value?.on === switchOn) asked.value = undefined;
  }, [switchOn]);
  const on = asked.value?.on ?? switchOn;
  const flip = async () => {
    const mine = { on: !on };
    asked.value = mine;
    try {
      if (!isRejected(await switchChange(mine.on))) await clock.sleep(WAITS_FOR_VALUE);
    } finally {
      if (asked.value === mine) asked.value = undefined;
    }
  };
  return (
    <button
      type="button"
      role="switch"
      aria-checked={on}
      class={rowStyles.row}
      disabled={switchDisabled}
      onClick={flip}
    >
      <Texts {...texts} />
      <Right {...texts} />
      <span class={`${styles.track} ${on ? styles.on : ''}`} aria-hidden="true" />
    </button>
  );
}
