import type { ComponentChildren } from 'preact';
import { BaseScaffold } from './BaseScaffold';
import { type AppBarProps, MyAppBar } from './MyAppBar';
import styles from './TitledPage.module.css';

interface Props extends AppBarProps {
  class?: string;
  children: ComponentChildren;
  /** Shown below the scrolling content. */
  footer?: ComponentChildren;
}

/** A page with a title bar and scrolling content. */
export const TitledPage = ({ class: className, children, footer, ...bar }: Props) => (
  <BaseScaffold>
    <div class={`${styles.page} ${className ?? ''}`}>
      <MyAppBar {...bar} />
      <main class={styles.body}>{children}</main>
      {footer && <footer class={styles.footer}>{footer}</footer>}
    </div>
  </BaseScaffold>
);
