import styles from './calendar.module.css';
import { DayGrid } from './DayGrid';

interface Props {
  /** The chosen days of the month, in the order of choosing. */
  days: readonly number[];
  /** The user can't remove this day. */
  locked: number;
  onChange: (days: number[]) => void;
}

/** Chooses several days of the month, for a monthly meeting. */
export function CalendarSelect({ days, locked, onChange }: Props) {
  const press = (day: number) => {
    if (!days.includes(day)) onChange([...days, day]);
    else if (day !== locked) onChange(days.filter((other) => other !== day));
  };
  return (
    <div class={`${styles.calendar} ${styles.several}`}>
      <DayGrid
        firstColumn={2}
        count={31}
        stateOf={(day) => ({ isChosen: days.includes(day) })}
        onPressed={press}
      />
    </div>
  );
}
