import type { ComponentChildren } from 'preact';
import styles from './OneRowItem.module.css';

export interface RowTexts {
  title: string;
  /** Needed if several rows of a section have the same title. */
  key?: string;
  /** A second line below the title. */
  subTitle?: string;
  rightTitle?: ComponentChildren;
}

export const Titles = ({ title, subTitle }: RowTexts) => (
  <span class={`${styles.texts} ${subTitle ? styles.double : ''}`}>
    <span class={styles.title}>{title}</span>
    {subTitle && <span class={styles.subTitle}>{subTitle}</span>}
  </span>
);

export const RightText = ({ rightTitle }: RowTexts) =>
  rightTitle === undefined ? null : <span class={styles.right}>{rightTitle}</span>;
