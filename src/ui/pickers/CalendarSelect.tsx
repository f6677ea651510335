import styles from './calendar.module.css';
import { DayGrid } from './DayGrid';

interface Props {
  /** Days of the month, in the order in which they were chosen. */
  days: readonly number[];
  /** The one that stays chosen. */
  locked: number;
  onChange: (days: number[]) => void;
}

/** Several days of any month, for what comes every month. */
export function CalendarSelect({ days, locked, onChange }: Props) {
  const press = (day: number) => {
    if (!days.includes(day)) onChange([...days, day]);
    else if (day !== locked) onChange(days.filter((other) => other !== day));
  };
  return (
    <div class={`${styles.calendar} ${styles.several}`}>
      <DayGrid free={1} count={31} look={(day) => ({ isChosen: days.includes(day) })} onPressed={press} />
    </div>
  );
}
