/*
 * Draws numbered day buttons and keeps no state of its own. While rendering, it asks `stateOf`
 * about each day, and a click goes to `onPressed`, so the caller decides whether one day or
 * several are chosen.
 */
import styles from './DayGrid.module.css';

interface DayState {
  isChosen: boolean;
  isToday?: boolean;
  isDisabled?: boolean;
}

interface Props {
  /** The column of the first day, from 1. */
  firstColumn: number;
  count: number;
  stateOf: (day: number) => DayState;
  onPressed: (day: number) => void;
}

/** The days of a month in seven columns. */
export const DayGrid = ({ firstColumn, count, stateOf, onPressed }: Props) => (
  <div class={styles.grid}>
    {Array.from({ length: count }, (_, at) => {
      // Days count from 1, `at` from 0. Just the first button gets a column, and the others follow
      // it in the grid.
      const { isChosen, isToday, isDisabled } = stateOf(at + 1);
      return (
        <button
          key={at}
          type="button"
          class={styles.day}
          style={at ? undefined : { gridColumnStart: firstColumn }}
          aria-pressed={isChosen}
          aria-current={isToday ? 'date' : undefined}
          data-autofocus={isChosen ? '' : undefined}
          disabled={isDisabled}
          onClick={() => onPressed(at + 1)}
        >
          {at + 1}
        </button>
      );
    })}
  </div>
);
