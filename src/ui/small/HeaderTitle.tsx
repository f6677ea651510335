import type { ComponentChildren } from 'preact';
import styles from './HeaderTitle.module.css';

/** The small grey caption above a group of rows. */
export const HeaderTitle = ({ children, color }: { children: ComponentChildren; color?: string }) => (
  <h2 class={styles.caption} style={{ color }}>
    {children}
  </h2>
);
