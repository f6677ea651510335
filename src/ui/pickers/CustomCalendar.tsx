import { useSignal } from '@preact/signals';
import { ChevronLeft, ChevronRight } from 'lucide';
import { daysInMonth, formatToNormal3, getCurrentWeek, isCurrentDay } from '../../core/dates';
import { Pager } from '../moving/Pager';
import { MyOnlyIconButton } from '../small/buttons';
import styles from './calendar.module.css';
import { DayGrid } from './DayGrid';

interface Props {
  /** The first and the last day that can be chosen. */
  first: Date;
  last: Date;
  chosen: Date;
  /** Gets the day at its midnight. */
  onChange: (day: Date) => void;
}

/** 1970-01-04 was a Sunday. */
const WEEK = Array.from({ length: 7 }, (_, at) => getCurrentWeek(new Date(1970, 0, 4 + at)));
const monthNumber = (date: Date) => date.getFullYear() * 12 + date.getMonth();

/** One day of a calendar that is turned by finger or arrows; it opens on the month of the chosen day. */
export function CustomCalendar({ first, last, chosen, onChange }: Props) {
  const months = monthNumber(last) - monthNumber(first) + 1;
  const open = monthNumber(chosen) - monthNumber(first);
  const index = useSignal(Math.max(0, Math.min(months - 1, open)));
  const dayOf = (month: number, day: number) => new Date(first.getFullYear(), first.getMonth() + month, day);
  const turn = (step: number) => () => {
    index.value += step;
  };
  const [from, to, marked] = [first, last, chosen].map(formatToNormal3) as [string, string, string];
  const page = (month: number) => {
    const begin = dayOf(month, 1);
    return (
      <DayGrid
        free={begin.getDay()}
        count={daysInMonth(begin.getFullYear(), begin.getMonth() + 1)}
        look={(day) => {
          const date = dayOf(month, day);
          const name = formatToNormal3(date);
          return {
            isChosen: name === marked,
            isToday: isCurrentDay(date),
            isDisabled: name < from || name > to,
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
        <MyOnlyIconButton icon={ChevronLeft} label="上个月" disabled={!index.value} onClick={turn(-1)} />
        {shown.getFullYear()}年{shown.getMonth() + 1}月
        <MyOnlyIconButton
          icon={ChevronRight}
          label="下个月"
          disabled={index.value === months - 1}
          onClick={turn(1)}
        />
      </div>
      <div class={styles.week} aria-hidden="true">
        {WEEK.map((day) => (
          <span key={day}>{day}</span>
        ))}
      </div>
      <div class={styles.days}>
        <Pager label="月份" count={months} index={index} page={page} tabIndex={-1} />
      </div>
    </div>
  );
}
