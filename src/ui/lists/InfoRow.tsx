import { Info } from 'lucide';
import type { ComponentChildren } from 'preact';
import { Icon } from '../small/Icon';
import styles from './InfoRow.module.css';

interface Props {
  /** In front of the name. */
  sign: ComponentChildren;
  /** The name, cut where its line ends. */
  children: ComponentChildren;
  /** A word behind it. */
  note?: string;
  onPressed: () => void;
}

/** A row of a list that leads to what is known of one thing. */
export const InfoRow = ({ sign, children, note, onPressed }: Props) => (
  <button type="button" class={styles.row} onClick={onPressed}>
    {sign}
    <span class={styles.name}>{children}</span>
    {note}
    <Icon icon={Info} class={styles.info} />
  </button>
);
