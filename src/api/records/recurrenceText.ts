import { fromWire, getCurrentWeek, ORDINALS, WEEKDAYS } from '../../core/dates';
import { CustomCycle, CycleType, dayNumber, intervalOf, optionsOf, weekOfMonth } from './recurrence';
import type { CycleInfo, OrderModel } from './reservation';

/** The difference in days between the device's date and the date in UTC+8: -1, 0 or 1. */
const dayOffset = (at: Date) =>
  Date.UTC(at.getFullYear(), at.getMonth(), at.getDate()) / 86_400_000 - dayNumber(at);

/** Moves the weekdays or days of the month in a rule by some days. The first day follows the last one. */
function shiftOptions(type: number | undefined, options: readonly number[], days: number): number[] {
  const shift = (day: number, last: number) => ((day - 1 + days + last) % last) + 1;
  if (type === CustomCycle.weeks) return options.map((weekday) => shift(weekday, 7));
  if (type === CustomCycle.months) return options.map((date) => shift(date, 31));
  if (type !== CustomCycle.monthsByWeekday) return [...options];
  const [week = 1, weekday = 1] = options;
  return [week, shift(weekday, 7)];
}

/** The initial options of a custom rule, which contain the day of the start in the device's time zone. */
export const firstOptions = (type: CustomCycle, start: Date): number[] =>
  ({
    [CustomCycle.days]: [],
    [CustomCycle.weeks]: [start.getDay() || 7],
    [CustomCycle.months]: [start.getDate()],
    [CustomCycle.monthsByWeekday]: [weekOfMonth(start.getDate()), start.getDay() || 7],
  })[type];

/** The names of the recurrence types for a meeting with this start, indexed by `CycleType`. */
export const cycleNames = (start: Date): string[] => [
  '不重复',
  '每天',
  '每个工作日',
  `每周${getCurrentWeek(start)}`,
  `每月${start.getDate()}日`,
  '自定义',
];

/** Describes a recurrence, for example 每周周三一场. A custom rule is only named. */
export function cycleText({ start_time, cycle_type = CycleType.once, cycle_info = {} }: OrderModel): string {
  const start = fromWire(start_time);
  if (!start) return '';
  const [date] = shiftOptions(CustomCycle.months, optionsOf(cycle_info), dayOffset(start));
  const monthly = `每月${date ?? start.getDate()}号一场`;
  const weekly = `每周${getCurrentWeek(start)}一场`;
  return ['', '每天一场', '每个工作日一场', weekly, monthly, '自定义'][cycle_type] ?? '';
}

/** The number of remaining meetings, for example 剩余8场, or nothing if the service doesn't return it. */
export const remainingText = ({ cycle_count }: OrderModel): string =>
  cycle_count === undefined ? '' : `剩余${cycle_count}场`;

/** Describes the interval of a custom rule, for example 每2周. */
export const frequencyText = (info: CycleInfo) =>
  `每${intervalOf(info)}${['天', '周'][(info.cycle_custom_type ?? CustomCycle.days) - 1] ?? '月'}`;

/** Names a weekday of a month, for example 第三个 周五. */
export const weekdayText = ([week = 1, weekday = 1]: readonly number[]) =>
  `${ORDINALS[week - 1]} ${WEEKDAYS[weekday - 1]}`;

/** Describes a custom rule, for example 每2周的周一、周三开会. */
export function customCycleText(info: CycleInfo): string {
  const options = optionsOf(info);
  const on: Record<number, string> = {
    [CustomCycle.days]: '',
    [CustomCycle.weeks]: `的${options.map((weekday) => WEEKDAYS[weekday - 1]).join('、')}`,
    [CustomCycle.months]: `的${options.map((day) => `${day}日`).join('、')}`,
    [CustomCycle.monthsByWeekday]: `的${weekdayText(options).replace(' ', '')}`,
  };
  const days = on[info.cycle_custom_type ?? CustomCycle.days];
  return days === undefined ? '' : `${frequencyText(info)}${days}开会`;
}

/** Describes the recurrence of a series of any type. */
export function ruleText(series: OrderModel): string {
  const { cycle_type, cycle_info = {}, start_time } = series;
  if (cycle_type !== CycleType.custom) return cycleText(series);
  const start = fromWire(start_time);
  const offset = start ? dayOffset(start) : 0;
  const options = shiftOptions(cycle_info.cycle_custom_type, optionsOf(cycle_info), offset);
  return customCycleText({ ...cycle_info, cycle_custom_options: options });
}
