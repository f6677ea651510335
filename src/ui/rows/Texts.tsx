import type { ComponentChildren } from 'preact';
import styles from './OneRowItem.module.css';

export interface Labelled {
  title: string;
  /** Needed if several rows of a section have the same title. */
  key?: string;
  /** A second line below the title. */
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
