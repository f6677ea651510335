import type { ComponentChildren } from 'preact';
import styles from './MemberListFrame.module.css';

interface Props {
  tabs?: ComponentChildren;
  /** Buttons for the edges, or a text for the middle of the bar. */
  bar?: ComponentChildren;
  children: ComponentChildren;
}

/** A scrolling list of members with tabs and a bar of actions for all members. */
export const MemberListFrame = ({ tabs, bar, children }: Props) => (
  <div class={styles.frame}>
    {tabs}
    <div class={styles.list}>{children}</div>
    {bar && <footer class={styles.bar}>{bar}</footer>}
  </div>
);
