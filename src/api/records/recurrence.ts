import { fromWire, toWire } from '../../core/dates';
import type { CycleInfo, OrderModel } from './reservation';

/** `cycle_type`: how a scheduled meeting recurs. */
export enum CycleType {
  once = 0,
  daily = 1,
  /** Monday to Friday. */
  workdays = 2,
  /** On the weekday of its start. */
  weekly = 3,
  /** On the day of the month of its start. */
  monthly = 4,
  custom = 5,
}

/** `cycle_custom_type`: the kind of a custom rule. The comments describe its `cycle_custom_options`. */
export enum CustomCycle {
  days = 1,
  /** The weekdays. Monday is 1. */
  weeks = 2,
  /** The days of the month. */
  months = 3,
  /** The week of the month, where 6 is the last one, and the weekday. Example: [6, 5] is the last Friday. */
  monthsByWeekday = 4,
}

/** The first element of `cycle_end`. */
export enum CycleEnd {
  /** The second element is the last second of the last day, in seconds since 1970. */
  day = 0,
  /** The second element is the number of meetings. */
  count = 1,
}

const DAY_MS = 24 * 3600_000;
const UTC_OFFSET_MS = 8 * 3600_000;
/** Enough for the longest series, which has 20 meetings, one per year. */
const MAX_DAYS = 21 * 366;
const MAX_MEETINGS = 367;

/** The number of days since 1970 in UTC+8, the time zone of the service. */
export const dayNumber = (at: Date) => Math.floor((at.getTime() + UTC_OFFSET_MS) / DAY_MS);
/** The last second of the day, in seconds since 1970. */
const endOfDay = (at: Date) => ((dayNumber(at) + 1) * DAY_MS - UTC_OFFSET_MS) / 1000 - 1;

/** The date in UTC+8 that is `days` days after `start`. */
function dayAfter(start: Date, days = 0) {
  const date = new Date(start.getTime() + days * DAY_MS + UTC_OFFSET_MS);
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()];
  return {
    daysAfterStart: days,
    /** Monday is 1. */
    weekday: date.getUTCDay() || 7,
    date: day,
    month: year * 12 + month,
    daysInMonth: new Date(Date.UTC(year, month + 1, 0)).getUTCDate(),
  };
}
type Day = ReturnType<typeof dayAfter>;
type Rule = (day: Day, first: Day, info: CycleInfo) => boolean;

/** Stands for the last week of a month, which may be the fourth or the fifth. */
const LAST_WEEK = 6;
const isInLastWeek = ({ date, daysInMonth }: Day) => date + 7 > daysInMonth;
export const weekOfMonth = (date: number) => Math.ceil(date / 7);

export const optionsOf = ({ cycle_custom_options }: CycleInfo) => (cycle_custom_options ?? []) as number[];
export const intervalOf = ({ cycle_interval }: CycleInfo) => Math.max(1, cycle_interval ?? 1);

const always: Rule = () => true;
const isInInterval = (count: number, info: CycleInfo) => count % intervalOf(info) === 0;

const customRules: Record<number, Rule> = {
  [CustomCycle.days]: (day, _, info) => isInInterval(day.daysAfterStart, info),
  [CustomCycle.weeks]: (day, first, info) =>
    isInInterval(Math.floor((day.daysAfterStart + first.weekday - 1) / 7), info) &&
    optionsOf(info).includes(day.weekday),
  [CustomCycle.months]: (day, first, info) =>
    isInInterval(day.month - first.month, info) && optionsOf(info).includes(day.date),
  [CustomCycle.monthsByWeekday]: (day, first, info) => {
    const [week, weekday] = optionsOf(info);
    const isInWeek = week === LAST_WEEK ? isInLastWeek(day) : weekOfMonth(day.date) === week;
    return isInInterval(day.month - first.month, info) && day.weekday === weekday && isInWeek;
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

/** Returns the start times of all meetings of a series, or one start time without a recurrence. */
export function occurrences({ start_time = '', cycle_type = 0, cycle_info = {} }: OrderModel): string[] {
  const start = fromWire(start_time);
  const rule = rules[cycle_type];
  if (!start || !rule) return [start_time];
  const [endsByCount, end] = (cycle_info.cycle_end ?? [CycleEnd.count, 7]) as number[];
  const maxCount = endsByCount ? Math.min(end ?? 1, MAX_MEETINGS) : MAX_MEETINGS;
  const until = endsByCount ? Number.POSITIVE_INFINITY : (end ?? 0) * 1000;
  const first = dayAfter(start);
  const startTimes: string[] = [];
  for (let days = 0; days < MAX_DAYS && startTimes.length < maxCount; days++) {
    const at = start.getTime() + days * DAY_MS;
    if (at > until) break;
    if (rule(dayAfter(start, days), first, cycle_info)) startTimes.push(toWire(new Date(at)));
  }
  return startTimes;
}

/**
 * Adds the day of the month to a monthly rule before it is stored, because the next meeting may be on an earlier day.
 * Example: a series on the 31st has a meeting on 28 February, and then on 31 March again.
 */
export function ruleToStore({ start_time, cycle_type, cycle_info }: OrderModel): CycleInfo | undefined {
  const start = fromWire(start_time);
  if (cycle_type !== CycleType.monthly || !start || optionsOf(cycle_info ?? {}).length) return cycle_info;
  return { ...cycle_info, cycle_custom_options: [dayAfter(start).date] };
}

type Series = Pick<OrderModel, 'cycle_type' | 'cycle_info'>;

/** Returns the options of a rule for a series that now starts on another day. The new day replaces the previous one. */
function movedOptions({ cycle_type = 0, cycle_info = {} }: Series, before: Day, after: Day) {
  const options = optionsOf(cycle_info);
  if (!options.length || rules[cycle_type]?.(after, after, cycle_info))
    return cycle_info.cycle_custom_options;
  if (cycle_type === CycleType.monthly) return [after.date];
  const replace = (part: 'weekday' | 'date') => [
    ...options.filter((option) => option !== before[part]),
    after[part],
  ];
  switch (cycle_info.cycle_custom_type) {
    case CustomCycle.weeks:
      return replace('weekday');
    case CustomCycle.months:
      return replace('date');
    case CustomCycle.monthsByWeekday: {
      const week = weekOfMonth(after.date);
      // few months have a fifth week for each weekday, so the rule changes to the last week
      const isLast = options[0] === LAST_WEEK ? isInLastWeek(after) : week === 5 && options[0] !== 5;
      return [isLast ? LAST_WEEK : week, after.weekday];
    }
    default:
      return options;
  }
}

/** Adjusts the rule of a series that now starts on another day. The number of meetings stays the same. */
export function moveRule(series: Series, from: Date, to: Date): CycleInfo | undefined {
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
  return { ...moved, cycle_end: [CycleEnd.day, last ? endOfDay(last) : end + (days * DAY_MS) / 1000] };
}

/** Returns the start times as if the series had no end, so that later ones can replace the excluded ones. */
const startsWithoutEnd = ({ cycle_info, ...series }: OrderModel) =>
  occurrences({ ...series, cycle_info: { ...cycle_info, cycle_end: [CycleEnd.count, MAX_MEETINGS] } });

/** The date of a start time, for example 2024-03-05. */
const dateOf = (start_time: string) => start_time.slice(0, 10);

/**
 * Returns the excluded days of a series that was moved. Those of the previous dates are kept, because the series may be
 * moved back. Example: if the third meeting was cancelled, the new date of the third meeting is excluded as well.
 */
function moveExcludedDays(excluded: readonly string[], series: OrderModel, before: OrderModel): string[] {
  const [now, old] = [series, before].map((one) => startsWithoutEnd(one).map(dateOf)) as [string[], string[]];
  const moved = now.filter((day, at) => {
    const previousDay = old[at] ?? day;
    return excluded.includes(previousDay) && !now.includes(previousDay) && !old.includes(day);
  });
  return [...excluded, ...moved];
}

/**
 * Returns the start times of a changed series and its excluded days, on which a meeting was cancelled or changed alone.
 * The series can start on an excluded day. It has as many meetings as `before`, unless its end was changed too.
 */
export function rescheduleSeries(
  series: OrderModel,
  before: readonly OrderModel[],
  excludedBefore: readonly string[],
) {
  const [first = series] = before;
  const excludedDays = moveExcludedDays(excludedBefore, series, first);
  const takesPlace = (start_time: string) =>
    start_time === series.start_time || !excludedDays.includes(dateOf(start_time));
  const all = occurrences(series);
  const hasSameEnd = all.length === occurrences(first).length;
  const meetings = hasSameEnd
    ? startsWithoutEnd(series).filter(takesPlace).slice(0, before.length)
    : all.filter(takesPlace);
  return { meetings, excludedDays };
}
