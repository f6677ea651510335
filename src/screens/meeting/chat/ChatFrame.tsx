import type { ComponentChildren } from 'preact';
import type { AppBarProps } from '../../../ui/pages/MyAppBar';
import { TitledPage } from '../../../ui/pages/TitledPage';
import styles from './ChatFrame.module.css';

/** A page with what was written and, below it, what is being written. */
export const ChatFrame = ({ children, ...bar }: AppBarProps & { children: ComponentChildren }) => (
  <TitledPage title="消息" {...bar}>
    <div class={styles.chat}>{children}</div>
  </TitledPage>
);
