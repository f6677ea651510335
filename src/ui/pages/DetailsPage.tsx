import type { ComponentChildren } from 'preact';
import styles from './DetailsPage.module.css';
import type { AppBarProps } from './MyAppBar';
import { TitledPage } from './TitledPage';

interface Props extends Omit<AppBarProps, 'title'> {
  /** The name of the item. */
  name?: string;
  /** A short text below the name. */
  note?: string;
  children: ComponentChildren;
}

/** A page with the details of an item, in sections with bold captions. */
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
