import styles from './SectionIndexBar.module.css';

interface Props {
  labels: readonly string[];
  selectedIndex: number;
  onSelect: (index: number) => void;
}

/** The letters at the right edge of a long list. A click scrolls to the section. */
export const SectionIndexBar = ({ labels, selectedIndex, onSelect }: Props) => (
  <nav class={styles.bar} aria-label="索引">
    <div class={styles.letters}>
      {labels.map((label, index) => (
        <button
          key={label}
          type="button"
          aria-current={index === selectedIndex}
          onClick={() => index !== selectedIndex && onSelect(index)}
        >
          {label}
        </button>
      ))}
    </div>
  </nav>
);
