import type { ComponentChildren } from 'preact';
import styles from './TitleBand.module.css';

interface Props {
  title?: string;
  left?: ComponentChildren;
  right?: ComponentChildren;
}

/** A title in the middle, with buttons at both edges. */
export const TitleBand = ({ title, left, right }: Props) => (
  <div class={styles.band}>
    <div class={styles.side}>{left}</div>
    {title && <h1 class={styles.title}>{title}</h1>}
    <div class={`${styles.side} ${styles.right}`}>{right}</div>
  </div>
);
