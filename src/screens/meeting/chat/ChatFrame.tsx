import type { ComponentChildren } from 'preact';
import type { AppBarProps } from '../../../ui/pages/MyAppBar';
import { TitledPage } from '../../../ui/pages/TitledPage';
import styles from './ChatFrame.module.css';

/** The page of a chat, with the messages and the input bar as its children. */
export const ChatFrame = ({ children, ...bar }: AppBarProps & { children: ComponentChildren }) => (
  <TitledPage title="消息" {...bar}>
    <div class={styles.chat}>{children}</div>
  </TitledPage>
);
