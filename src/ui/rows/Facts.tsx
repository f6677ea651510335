import styles from './Facts.module.css';
import { RowSection } from './OneRowItem';

export type Fact = readonly [label: string, value: string | undefined];

/** A read-only section. Long values aren't cut. */
export const Facts = ({ title, facts }: { title?: string; facts: readonly Fact[] }) => (
  <RowSection
    title={title}
    rows={facts.map(([label, value], at) => ({
      key: `${at}`,
      title: label,
      rightTitle: <span class={styles.value}>{value}</span>,
    }))}
  />
);
