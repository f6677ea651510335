import styles from './SimplePageIndicator.module.css';

interface Props {
  count: number;
  currentIndex: number;
  normalColor?: string;
  selectedColor?: string;
}

/** A dot for each page. */
export const SimplePageIndicator = ({ count, currentIndex, normalColor, selectedColor }: Props) => (
  <div class={styles.dots} role="img" aria-label={`第 ${currentIndex + 1} 页，共 ${count} 页`}>
    {Array.from({ length: count }, (_, index) => (
      <span
        key={index}
        class={index === currentIndex ? styles.current : undefined}
        style={{ background: index === currentIndex ? selectedColor : normalColor }}
      />
    ))}
  </div>
);
