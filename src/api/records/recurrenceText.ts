import { fromWire, getCurrentWeek, ORDINALS, WEEKDAYS } from '../../core/dates';
import { CustomCycle, CycleType, dayNumber, intervalOf, optionsOf, placeInMonth } from './recurrence';
import type { CycleInfo, OrderModel } from './reservation';

/** How many days later than the service's the device's calendar is at a moment: -1, 0 or 1. */
const daysAhead = (at: Date) =>
  Date.UTC(at.getFullYear(), at.getMonth(), at.getDate()) / 86_400_000 - dayNumber(at);

/** A rule's weekdays or days of the month, some days later; after the last one comes the first. */
function laterOptions(type: number | undefined, options: readonly number[], days: number): number[] {
  const later = (day: number, last: number) => ((day - 1 + days + last) % last) + 1;
  if (type === CustomCycle.weeks) return options.map((weekday) => later(weekday, 7));
  if (type === CustomCycle.months) return options.map((date) => later(date, 31));
  if (type !== CustomCycle.monthsByWeekday) return [...options];
  const [ordinal = 1, weekday = 1] = options;
  return [ordinal, later(weekday, 7)];
}

/** The options with which a rule of one's own begins: the start's own day, where the device is. */
export const firstOptions = (type: CustomCycle, start: Date): number[] =>
  ({
    [CustomCycle.days]: [],
    [CustomCycle.weeks]: [start.getDay() || 7],
    [CustomCycle.months]: [start.getDate()],
    [CustomCycle.monthsByWeekday]: [placeInMonth(start.getDate()), start.getDay() || 7],
  })[type];

/** What the types are called for a meeting with this start, by `CycleType`. */
export const cycleNames = (start: Date): string[] => [
  '不重复',
  '每天',
  '每个工作日',
  `每周${getCurrentWeek(start)}`,
  `每月${start.getDate()}日`,
  '自定义',
];

/** 每周周三一场 */
export function cycleText({ start_time, cycle_type = CycleType.once, cycle_info = {} }: OrderModel): string {
  const start = fromWire(start_time);
  if (!start) return '';
  const [date] = laterOptions(CustomCycle.months, optionsOf(cycle_info), daysAhead(start));
  const monthly = `每月${date ?? start.getDate()}号一场`;
  const weekly = `每周${getCurrentWeek(start)}一场`;
  return ['', '每天一场', '每个工作日一场', weekly, monthly, '自定义'][cycle_type] ?? '';
}

/** 每2周 */
export const frequencyText = (info: CycleInfo) =>
  `每${intervalOf(info)}${['天', '周'][(info.cycle_custom_type ?? CustomCycle.days) - 1] ?? '月'}`;

/** 第三个 周五 */
export const weekdayText = ([ordinal = 1, weekday = 1]: readonly number[]) =>
  `${ORDINALS[ordinal - 1]} ${WEEKDAYS[weekday - 1]}`;

/** 每2周的周一、周三开会 */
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

/** How a series comes again, whatever its type. */
export function ruleText(series: OrderModel): string {
  const { cycle_type, cycle_info = {}, start_time } = series;
  if (cycle_type !== CycleType.custom) return cycleText(series);
  const start = fromWire(start_time);
  const ahead = start ? daysAhead(start) : 0;
  const options = laterOptions(cycle_info.cycle_custom_type, optionsOf(cycle_info), ahead);
  return customCycleText({ ...cycle_info, cycle_custom_options: options });
}
