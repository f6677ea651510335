import type { ComponentChildren } from 'preact';
import styles from './HeaderTitle.module.css';

/** The small grey caption above a group of rows. */
export const HeaderTitle = ({ children }: { children: ComponentChildren }) => (
  <h2 class={styles.caption}>{children}</h2>
);
