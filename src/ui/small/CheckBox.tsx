import type { ComponentChildren } from 'preact';
import styles from './CheckBox.module.css';

interface Props {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** What stands beside the box, from a word to a whole row; all of it can be pressed. */
  children: ComponentChildren;
  class?: string;
}

/** Something to tick, alone or as one of many. */
export const CheckBox = ({ checked, onChange, children, class: look }: Props) => (
  <label class={`${styles.option} ${look ?? ''}`}>
    <input
      type="checkbox"
      checked={checked}
      onChange={({ currentTarget }) => {
        // The browser has ticked it by itself: the owner may refuse.
        currentTarget.checked = checked;
        onChange(!checked);
      }}
    />
    {children}
  </label>
);
