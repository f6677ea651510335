import styles from './Spinner.module.css';

/** A loading indicator. With `angle`, it doesn't turn but shows how far the user has pulled a list down. */
export const Spinner = ({ angle }: { angle?: number }) => (
  <span
    class={`${styles.spinner} ${angle === undefined ? styles.turning : ''}`}
    style={angle === undefined ? undefined : { transform: `rotate(${angle}deg)` }}
  />
);
