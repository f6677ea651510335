import type { ComponentChildren } from 'preact';
import styles from './DetailsPage.module.css';
import type { AppBarProps } from './MyAppBar';
import { TitledPage } from './TitledPage';

interface Props extends Omit<AppBarProps, 'title'> {
  /** What the page is about. */
  name?: string;
  /** A word on it, below its name. */
  note?: string;
  children: ComponentChildren;
}

/** What is known of one thing, in sections whose captions stand out. */
export const DetailsPage = ({ name, note, children, ...bar }: Props) => (
  <TitledPage title="详情" class={styles.page} {...bar}>
    {name && (
      <header class={styles.head}>
        <h2>{name}</h2>
        {note}
      </header>
    )}
    {children}
  </TitledPage>
);
