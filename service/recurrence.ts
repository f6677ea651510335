import type { CycleInfo, OrderModel } from '../src/api/records/reservation';
import { fromWire, toWire } from '../src/core/dates';

const dayLength = 24 * 3600_000;
/** No rule reaches further: 20 meetings, one a year. */
const furthest = 21 * 366;
const mostMeetings = 367;

/** One day of the service's calendar. */
function dayAfter(start: Date, days: number) {
  const date = new Date(start.getTime() + days * dayLength + 8 * 3600_000);
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth()];
  return {
    number: days,
    /** Monday is 1. */
    weekday: date.getUTCDay() || 7,
    date: date.getUTCDate(),
    month: year * 12 + month,
    daysInMonth: new Date(Date.UTC(year, month + 1, 0)).getUTCDate(),
  };
}
type Day = ReturnType<typeof dayAfter>;
type Rule = (day: Day, first: Day, info: CycleInfo) => boolean;

const always: Rule = () => true;
const every = (passed: number, { cycle_interval }: CycleInfo) =>
  passed % Math.max(1, cycle_interval ?? 1) === 0;
const chosen = (value: number, { cycle_custom_options }: CycleInfo) =>
  !!cycle_custom_options?.includes(value);

/** The rules of one's own making, by `cycle_custom_type`. */
const customRules: Record<number, Rule> = {
  1: (day, _, info) => every(day.number, info),
  2: (day, first, info) =>
    every(Math.floor((day.number + first.weekday - 1) / 7), info) && chosen(day.weekday, info),
  3: (day, first, info) => every(day.month - first.month, info) && chosen(day.date, info),
  4: (day, first, info) => {
    const [ordinal, weekday] = info.cycle_custom_options ?? [];
    const isLast = day.date + 7 > day.daysInMonth;
    const fits = ordinal === 6 ? isLast : Math.ceil(day.date / 7) === ordinal;
    return every(day.month - first.month, info) && day.weekday === weekday && fits;
  },
};

/** By `cycle_type`. */
const rules: Record<number, Rule> = {
  1: always,
  2: (day) => day.weekday < 6,
  3: (day, first) => day.weekday === first.weekday,
  4: (day, first) => day.date === Math.min(first.date, day.daysInMonth),
  5: (day, first, info) => (customRules[info.cycle_custom_type ?? 1] ?? always)(day, first, info),
};

/** When the meetings of a series start, after those that are `over`; without a recurrence just the one. */
export function occurrences({ start_time, cycle_type = 0, cycle_info = {} }: OrderModel, over = 0): string[] {
  const start = fromWire(start_time);
  const rule = rules[cycle_type];
  if (!start || !rule) return [start_time ?? ''];
  const [endsByCount, end] = (cycle_info.cycle_end ?? [1, 7]) as number[];
  const most = endsByCount ? Math.min((end ?? 1) - over, mostMeetings) : mostMeetings;
  const until = endsByCount ? Number.POSITIVE_INFINITY : (end ?? 0) * 1000;
  const first = dayAfter(start, 0);
  const found: string[] = [];
  for (let days = 0; days < furthest && found.length < most; days++) {
    const at = start.getTime() + days * dayLength;
    if (at > until) break;
    if (rule(dayAfter(start, days), first, cycle_info)) found.push(toWire(new Date(at)));
  }
  return found;
}
