import styles from './SegmentBar.module.css';

interface Props {
  items: readonly string[];
  selectedIndex: number;
  onSelect: (index: number) => void;
  /** Width of one tab in `dw`. */
  itemWidth: number;
}

/** Equally wide tabs; the chosen one does nothing when pressed. */
export const SegmentBar = ({ items, selectedIndex, onSelect, itemWidth }: Props) => (
  <div class={styles.bar} role="tablist">
    {items.map((item, index) => (
      <button
        key={index}
        type="button"
        role="tab"
        aria-selected={index === selectedIndex}
        style={{ width: `calc(${itemWidth} * var(--dw))` }}
        onClick={() => index !== selectedIndex && onSelect(index)}
      >
        {item}
      </button>
    ))}
  </div>
);
