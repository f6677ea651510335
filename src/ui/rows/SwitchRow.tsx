import { useSignal } from '@preact/signals';
import { useLayoutEffect } from 'preact/hooks';
import { clock } from '../../core/clock';
import { isRejected } from '../../core/result';
import rowStyles from './OneRowItem.module.css';
import styles from './SwitchRow.module.css';
import { RightText, type RowTexts, Titles } from './Texts';

export interface SwitchRow extends RowTexts {
  switchOn: boolean;
  /** Saves the new position. To reject it, return `false` or a failed result, or throw. May return a promise. */
  switchChange: (on: boolean) => unknown;
  switchDisabled?: boolean;
}

/** After a successful request, `switchOn` may change this much later, by a push message. */
const MAX_UPDATE_DELAY_MS = 1000;

/**
 * A switch. It shows the position that the user has chosen until `switchOn` has changed as well, or until the change is
 * rejected.
 */
export function MySwitch({ switchOn, switchChange, switchDisabled, ...texts }: SwitchRow) {
  const chosen = useSignal<{ on: boolean } | undefined>(undefined);
  useLayoutEffect(() => {
    if (chosen.value?.on === switchOn) chosen.value = undefined;
  }, [switchOn]);
  const on = chosen.value?.on ?? switchOn;
  const toggle = async () => {
    const choice = { on: !on };
    chosen.value = choice;
    try {
      if (!isRejected(await switchChange(choice.on))) await clock.sleep(MAX_UPDATE_DELAY_MS);
    } finally {
      if (chosen.value === choice) chosen.value = undefined;
    }
  };
  return (
    <button
      type="button"
      role="switch"
      aria-checked={on}
      class={rowStyles.row}
      disabled={switchDisabled}
      onClick={toggle}
    >
      <Titles {...texts} />
      <RightText {...texts} />
      <span class={`${styles.track} ${on ? styles.on : ''}`} aria-hidden="true" />
    </button>
  );
}
