import type { ComponentChildren } from 'preact';
import styles from './MemberListFrame.module.css';

interface Props {
  tabs?: ComponentChildren;
  /** Buttons at both edges, a text in the middle. */
  bar?: ComponentChildren;
  children: ComponentChildren;
}

/** A list of members that scrolls, tabs above it, and a bar for what concerns all of them. */
export const MemberListFrame = ({ tabs, bar, children }: Props) => (
  <div class={styles.frame}>
    {tabs}
    <div class={styles.list}>{children}</div>
    {bar && <footer class={styles.bar}>{bar}</footer>}
  </div>
);
