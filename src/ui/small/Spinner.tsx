import styles from './Spinner.module.css';

/** Turns while something is under way; a pulled one stands at `angle` degrees. */
export const Spinner = ({ angle }: { angle?: number }) => (
  <span
    class={`${styles.spinner} ${angle === undefined ? styles.turning : ''}`}
    style={angle === undefined ? undefined : { transform: `rotate(${angle}deg)` }}
  />
);
