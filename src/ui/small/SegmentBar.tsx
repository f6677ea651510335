import styles from './SegmentBar.module.css';

interface Props {
  items: readonly string[];
  selectedIndex: number;
  onSelect: (index: number) => void;
}

/** Equally wide tabs, as wide as there is room; the chosen one does nothing when pressed. */
export const SegmentBar = ({ items, selectedIndex, onSelect }: Props) => (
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
);
