import type { ComponentChildren } from 'preact';
import styles from './CheckBox.module.css';

interface Props {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The label, from a word to a whole row. A click on it counts as well. */
  children: ComponentChildren;
  class?: string;
}

export const CheckBox = ({ checked, onChange, children, class: className }: Props) => (
  <label class={`${styles.option} ${className ?? ''}`}>
    <input
      type="checkbox"
      checked={checked}
      onChange={({ currentTarget }) => {
        // Undoes the browser's change, because the parent component may reject it.
        currentTarget.checked = checked;
        onChange(!checked);
      }}
    />
    {children}
  </label>
);
