/*
 * Shows one page per month from the month of `first` to that of `last`. The page index, a signal
 * shared by the two arrow buttons and the `Pager`, is an offset in months from `first`, and
 * `dayOf` turns it back into dates. The chosen day belongs to the caller, which gets a new one
 * through `onChange`.
 */
import { useSignal } from '@preact/signals';
import { ChevronLeft, ChevronRight } from 'lucide';
import { daysInMonth, formatToNormal3, getCurrentWeek, isCurrentDay } from '../../core/dates';
import { Pager } from '../moving/Pager';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './calendar.module.css';
import { DayGrid } from './DayGrid';

interface Props {
  /** The first day that the user can choose. */
  first: Date;
  /** The last day that the user can choose. */
  last: Date;
  /**
   * It may have a time of day, but only its date is compared.
   */
  chosen: Date;
  /** Gets midnight of the chosen day. */
  onChange: (day: Date) => void;
}

/** The names of the weekdays. 1970-01-04 was a Sunday. */
const WEEKDAYS = Array.from({ length: 7 }, (_, at) => getCurrentWeek(new Date(1970, 0, 4 + at)));
/**
 * Counts months across years, so that a difference is a number of pages: December 2026 is 24323
 * and January 2027 is 24324.
 */
const monthNumber = (date: Date) => date.getFullYear() * 12 + date.getMonth();

/** A calendar in which the user chooses one day. It opens on the month of the chosen day. */
export function CustomCalendar({ first, last, chosen, onChange }: Props) {
  const months = monthNumber(last) - monthNumber(first) + 1;
  const chosenMonth = monthNumber(chosen) - monthNumber(first);
  // A chosen day outside the range opens the nearest month, because the index has to stay between
  // 0 and `months - 1`. A later change of `chosen` doesn't turn the page.
  const index = useSignal(Math.max(0, Math.min(months - 1, chosenMonth)));
  // The Date constructor carries a month above 11 into the next year: from November, month 2 is
  // January.
  const dayOf = (month: number, day: number) => new Date(first.getFullYear(), first.getMonth() + month, day);
  const turnPage = (step: number) => () => {
    index.value += step;
  };
  // Days are compared as texts, so the order of these texts must be that of the dates. With
  // `first` at 10:00, that day stays enabled although `dayOf` gives its midnight.
  const [firstText, lastText, chosenText] = [first, last, chosen].map(formatToNormal3) as [
    string,
    string,
    string,
  ];
  const renderMonth = (month: number) => {
    // `getDay()` is 0 on a Sunday, which is column 1, as in `WEEKDAYS`. 1 April 2026 is a
    // Wednesday, so it starts in column 4.
    const start = dayOf(month, 1);
    return (
      <DayGrid
        firstColumn={start.getDay() + 1}
        count={daysInMonth(start.getFullYear(), start.getMonth() + 1)}
        stateOf={(day) => {
          const date = dayOf(month, day);
          const text = formatToNormal3(date);
          return {
            isChosen: text === chosenText,
            isToday: isCurrentDay(date),
            isDisabled: text < firstText || text > lastText,
          };
        }}
        onPressed={(day) => onChange(dayOf(month, day))}
      />
    );
  };
  const shown = dayOf(index.value, 1);
  return (
    <div class={styles.calendar}>
      <div class={styles.month}>
        <MyOnlyIconButton icon={ChevronLeft} label="上个月" disabled={!index.value} onClick={turnPage(-1)} />
        {shown.getFullYear()}年{shown.getMonth() + 1}月
        <MyOnlyIconButton
          icon={ChevronRight}
          label="下个月"
          disabled={index.value === months - 1}
          onClick={turnPage(1)}
        />
      </div>
      <div class={styles.week} aria-hidden="true">
        {WEEKDAYS.map((day) => (
          <span key={day}>{day}</span>
        ))}
      </div>
      <div class={styles.days}>
        <Pager label="月份" count={months} index={index} page={renderMonth} tabIndex={-1} />
      </div>
    </div>
  );
}
