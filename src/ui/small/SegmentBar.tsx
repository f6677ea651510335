import styles from './SegmentBar.module.css';

interface Props {
  items: readonly string[];
  selectedIndex: number;
  onSelect: (index: number) => void;
}

/** Tabs of equal width. The title bar above them needs `hiddenLine`. A click on the selected tab does nothing. */
export const SegmentBar = ({ items, selectedIndex, onSelect }: Props) => (
  <nav class={styles.strip}>
    <div class={styles.bar} role="tablist">
      {items.map((item, index) => (
        <button
          key={index}
          type="button"
          role="tab"
          aria-selected={index === selectedIndex}
          onClick={() => index !== selectedIndex && onSelect(index)}
        >
          {item}
        </button>
      ))}
    </div>
  </nav>
);
