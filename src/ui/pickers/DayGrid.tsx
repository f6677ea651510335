import styles from './DayGrid.module.css';

interface Look {
  isChosen: boolean;
  isToday?: boolean;
  isDisabled?: boolean;
}

interface Props {
  /** How many columns stay free before the first day. */
  free: number;
  count: number;
  look: (day: number) => Look;
  onPressed: (day: number) => void;
}

/** The days of a month in seven columns. */
export const DayGrid = ({ free, count, look, onPressed }: Props) => (
  <div class={styles.grid}>
    {Array.from({ length: count }, (_, at) => {
      const { isChosen, isToday, isDisabled } = look(at + 1);
      return (
        <button
          key={at}
          type="button"
          class={styles.day}
          style={at ? undefined : { gridColumnStart: free + 1 }}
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
