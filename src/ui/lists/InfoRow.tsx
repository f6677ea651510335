import { Info } from 'lucide';
import type { ComponentChildren } from 'preact';
import { Icon } from '../small/Icon';
import styles from './InfoRow.module.css';

interface Props {
  /** An icon or avatar before the name. */
  sign: ComponentChildren;
  /** The name. A long one ends with an ellipsis. */
  children: ComponentChildren;
  /** A short text after the name. */
  note?: string;
  onPressed: () => void;
}

/** A list row that opens the details of an item. */
export const InfoRow = ({ sign, children, note, onPressed }: Props) => (
  <button type="button" class={styles.row} onClick={onPressed}>
    {sign}
    <span class={styles.name}>{children}</span>
    {note}
    <Icon icon={Info} class={styles.info} />
  </button>
);
