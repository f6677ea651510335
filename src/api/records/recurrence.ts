import { fromWire, toWire } from '../../core/dates';
import type { CycleInfo, OrderModel } from './reservation';

/** How a planned meeting comes again: `cycle_type`. */
export enum CycleType {
  once = 0,
  daily = 1,
  /** Monday to Friday. */
  workdays = 2,
  /** On the weekday of its start. */
  weekly = 3,
  /** On the day of its start. */
  monthly = 4,
  custom = 5,
}

/** A rule of one's own making, `cycle_custom_type`; the comments say what `cycle_custom_options` are. */
export enum CustomCycle {
  days = 1,
  /** Weekdays, Monday is 1. */
  weeks = 2,
  /** Days of the month. */
  months = 3,
  /** Which one in the month, 6 is the last, and its weekday. */
  monthsByWeekday = 4,
}

/** What `cycle_end` begins with. */
export enum CycleEnd {
  /** The last day's last second follows, in seconds since 1970. */
  day = 0,
  /** The number of meetings follows. */
  count = 1,
}

const dayLength = 24 * 3600_000;
const zone = 8 * 3600_000;
/** No rule reaches further: 20 meetings, one a year. */
const furthest = 21 * 366;
const mostMeetings = 367;

/** The service's calendar is that of UTC+8: its days, counted from 1970. */
export const dayNumber = (at: Date) => Math.floor((at.getTime() + zone) / dayLength);
/** The last second of a moment's day, in seconds since 1970. */
const lastSecond = (at: Date) => ((dayNumber(at) + 1) * dayLength - zone) / 1000 - 1;

/** A day of the service's calendar: the start's, or some days later. */
function dayAfter(start: Date, days = 0) {
  const date = new Date(start.getTime() + days * dayLength + zone);
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()];
  return {
    number: days,
    /** Monday is 1. */
    weekday: date.getUTCDay() || 7,
    date: day,
    month: year * 12 + month,
    daysInMonth: new Date(Date.UTC(year, month + 1, 0)).getUTCDate(),
  };
}
type Day = ReturnType<typeof dayAfter>;
type Rule = (day: Day, first: Day, info: CycleInfo) => boolean;

/** Stands for the last one of a weekday in a month, which may be its fourth or fifth. */
const LAST = 6;
const isInLastWeek = ({ date, daysInMonth }: Day) => date + 7 > daysInMonth;
export const placeInMonth = (date: number) => Math.ceil(date / 7);

export const optionsOf = ({ cycle_custom_options }: CycleInfo) => (cycle_custom_options ?? []) as number[];
export const intervalOf = ({ cycle_interval }: CycleInfo) => Math.max(1, cycle_interval ?? 1);

const always: Rule = () => true;
const every = (passed: number, info: CycleInfo) => passed % intervalOf(info) === 0;

const customRules: Record<number, Rule> = {
  [CustomCycle.days]: (day, _, info) => every(day.number, info),
  [CustomCycle.weeks]: (day, first, info) =>
    every(Math.floor((day.number + first.weekday - 1) / 7), info) && optionsOf(info).includes(day.weekday),
  [CustomCycle.months]: (day, first, info) =>
    every(day.month - first.month, info) && optionsOf(info).includes(day.date),
  [CustomCycle.monthsByWeekday]: (day, first, info) => {
    const [ordinal, weekday] = optionsOf(info);
    const fits = ordinal === LAST ? isInLastWeek(day) : placeInMonth(day.date) === ordinal;
    return every(day.month - first.month, info) && day.weekday === weekday && fits;
  },
};

const rules: Record<number, Rule> = {
  [CycleType.daily]: always,
  [CycleType.workdays]: (day) => day.weekday < 6,
  [CycleType.weekly]: (day, first) => day.weekday === first.weekday,
  [CycleType.monthly]: (day, first, info) =>
    day.date === Math.min(optionsOf(info)[0] ?? first.date, day.daysInMonth),
  [CycleType.custom]: (day, first, info) =>
    (customRules[info.cycle_custom_type ?? CustomCycle.days] ?? always)(day, first, info),
};

/** When the meetings of a series start, from the first on; without a recurrence just the one. */
export function occurrences({ start_time = '', cycle_type = 0, cycle_info = {} }: OrderModel): string[] {
  const start = fromWire(start_time);
  const rule = rules[cycle_type];
  if (!start || !rule) return [start_time];
  const [endsByCount, end] = (cycle_info.cycle_end ?? [CycleEnd.count, 7]) as number[];
  const most = endsByCount ? Math.min(end ?? 1, mostMeetings) : mostMeetings;
  const until = endsByCount ? Number.POSITIVE_INFINITY : (end ?? 0) * 1000;
  const first = dayAfter(start);
  const found: string[] = [];
  for (let days = 0; days < furthest && found.length < most; days++) {
    const at = start.getTime() + days * dayLength;
    if (at > until) break;
    if (rule(dayAfter(start, days), first, cycle_info)) found.push(toWire(new Date(at)));
  }
  return found;
}

/** The rule of a series as it is kept, a monthly one with its day: the next start may be the last of a shorter month. */
export function keptCycle({ start_time, cycle_type, cycle_info }: OrderModel): CycleInfo | undefined {
  const start = fromWire(start_time);
  if (cycle_type !== CycleType.monthly || !start || optionsOf(cycle_info ?? {}).length) return cycle_info;
  return { ...cycle_info, cycle_custom_options: [dayAfter(start).date] };
}

type Series = Pick<OrderModel, 'cycle_type' | 'cycle_info'>;

/** The options of a rule once the series starts on another day: unless they have that, it takes the old one's place. */
function movedOptions({ cycle_type = 0, cycle_info = {} }: Series, before: Day, now: Day) {
  const options = optionsOf(cycle_info);
  if (!options.length || rules[cycle_type]?.(now, now, cycle_info)) return cycle_info.cycle_custom_options;
  if (cycle_type === CycleType.monthly) return [now.date];
  const swap = (part: 'weekday' | 'date') => [
    ...options.filter((option) => option !== before[part]),
    now[part],
  ];
  switch (cycle_info.cycle_custom_type) {
    case CustomCycle.weeks:
      return swap('weekday');
    case CustomCycle.months:
      return swap('date');
    case CustomCycle.monthsByWeekday: {
      const place = placeInMonth(now.date);
      // few months have a fifth one
      const isLast = options[0] === LAST ? isInLastWeek(now) : place === 5 && options[0] !== 5;
      return [isLast ? LAST : place, now.weekday];
    }
    default:
      return options;
  }
}

/** A series that starts on another day: its rule follows, and it has as many meetings as before. */
export function movedCycle(series: Series, from: Date, to: Date): CycleInfo | undefined {
  const { cycle_type, cycle_info } = series;
  const days = dayNumber(to) - dayNumber(from);
  if (!cycle_type || !cycle_info || !days) return cycle_info;
  const options = movedOptions(series, dayAfter(from), dayAfter(to));
  const moved = { ...cycle_info, cycle_custom_options: options };
  const [kind, end = 0] = (cycle_info.cycle_end ?? []) as number[];
  if (kind !== CycleEnd.day) return moved;
  const meetings = occurrences({ ...series, start_time: toWire(from) }).length;
  const byCount = { ...moved, cycle_end: [CycleEnd.count, meetings] };
  const last = fromWire(occurrences({ start_time: toWire(to), cycle_type, cycle_info: byCount }).pop());
  return { ...moved, cycle_end: [CycleEnd.day, last ? lastSecond(last) : end + (days * dayLength) / 1000] };
}

const endless = ({ cycle_info, ...series }: OrderModel) =>
  occurrences({ ...series, cycle_info: { ...cycle_info, cycle_end: [CycleEnd.count, mostMeetings] } });

/** The day of a date-time on the service's calendar. */
const dateOf = (start_time: string) => start_time.slice(0, 10);

/**
 * The days that a changed series leaves out. None is forgotten, since it may be moved back. Where its third meeting was
 * cancelled and the third comes to a new day, that is left out too.
 */
function movedDays(leftOut: readonly string[], series: OrderModel, before: OrderModel): string[] {
  const [now, old] = [series, before].map((one) => endless(one).map(dateOf)) as [string[], string[]];
  const moved = now.filter((day, at) => {
    const formerly = old[at] ?? day;
    return leftOut.includes(formerly) && !now.includes(formerly) && !old.includes(day);
  });
  return [...leftOut, ...moved];
}

/**
 * The meetings of a changed series, and the days that it leaves out, unless one is chosen for its start. There are as many
 * as `before`, or what its end says if that was changed too.
 */
export function changedSeries(series: OrderModel, before: readonly OrderModel[], leftOut: readonly string[]) {
  const [first = series] = before;
  const days = movedDays(leftOut, series, first);
  const isHeld = (start_time: string) =>
    start_time === series.start_time || !days.includes(dateOf(start_time));
  const all = occurrences(series);
  const hasSameEnd = all.length === occurrences(first).length;
  const meetings = hasSameEnd ? endless(series).filter(isHeld).slice(0, before.length) : all.filter(isHeld);
  return { meetings, leftOut: days };
}
