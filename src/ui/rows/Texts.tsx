import type { ComponentChildren } from 'preact';
import styles from './OneRowItem.module.css';

export interface Labelled {
  title: string;
  /** Tells rows of one title apart. */
  key?: string;
  /** Makes a row of two lines. */
  subTitle?: string;
  rightTitle?: ComponentChildren;
}

export const Texts = ({ title, subTitle }: Labelled) => (
  <span class={`${styles.texts} ${subTitle ? styles.double : ''}`}>
    <span class={styles.title}>{title}</span>
    {subTitle && <span class={styles.subTitle}>{subTitle}</span>}
  </span>
);

export const Right = ({ rightTitle }: Labelled) =>
  rightTitle === undefined ? null : <span class={styles.right}>{rightTitle}</span>;
