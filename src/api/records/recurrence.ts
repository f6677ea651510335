import { fromWire, ORDINALS, toWire, WEEKDAYS } from '../../core/dates';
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

const lengthOf = (month: number) =>
  new Date(Date.UTC(Math.floor(month / 12), (month % 12) + 1, 0)).getUTCDate();

/** A day of the service's calendar, which is that of UTC+8: the start's, or some days later. */
function dayAfter(start: Date, days = 0) {
  const date = new Date(start.getTime() + days * dayLength + zone);
  const month = date.getUTCFullYear() * 12 + date.getUTCMonth();
  return {
    number: days,
    /** Monday is 1. */
    weekday: date.getUTCDay() || 7,
    date: date.getUTCDate(),
    month,
    daysInMonth: lengthOf(month),
  };
}
type Day = ReturnType<typeof dayAfter>;
type Rule = (day: Day, first: Day, info: CycleInfo) => boolean;

const optionsOf = ({ cycle_custom_options }: CycleInfo) => (cycle_custom_options ?? []) as number[];
const intervalOf = ({ cycle_interval }: CycleInfo) => Math.max(1, cycle_interval ?? 1);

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
    const isLast = day.date + 7 > day.daysInMonth;
    const fits = ordinal === 6 ? isLast : Math.ceil(day.date / 7) === ordinal;
    return every(day.month - first.month, info) && day.weekday === weekday && fits;
  },
};

const rules: Record<number, Rule> = {
  [CycleType.daily]: always,
  [CycleType.workdays]: (day) => day.weekday < 6,
  [CycleType.weekly]: (day, first) => day.weekday === first.weekday,
  [CycleType.monthly]: (day, first) => day.date === Math.min(first.date, day.daysInMonth),
  [CycleType.custom]: (day, first, info) =>
    (customRules[info.cycle_custom_type ?? CustomCycle.days] ?? always)(day, first, info),
};

/** When the meetings of a series start, after those that are `over`; without a recurrence just the one. */
export function occurrences({ start_time, cycle_type = 0, cycle_info = {} }: OrderModel, over = 0): string[] {
  const start = fromWire(start_time);
  const rule = rules[cycle_type];
  if (!start || !rule) return [start_time ?? ''];
  const [endsByCount, end] = (cycle_info.cycle_end ?? [CycleEnd.count, 7]) as number[];
  const most = endsByCount ? Math.min((end ?? 1) - over, mostMeetings) : mostMeetings;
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

/** The options with which a rule of one's own begins: the start's own day. */
export function firstOptions(type: CustomCycle, start: Date): number[] {
  const { date, weekday } = dayAfter(start);
  return {
    [CustomCycle.days]: [],
    [CustomCycle.weeks]: [weekday],
    [CustomCycle.months]: [date],
    [CustomCycle.monthsByWeekday]: [Math.ceil(date / 7), weekday],
  }[type];
}

/** The last second of a day. */
export const endOfDay = (date: Date) =>
  new Date((Math.floor((date.getTime() + zone) / dayLength) + 1) * dayLength - zone - 1000);

type Series = Pick<OrderModel, 'cycle_type' | 'cycle_info'>;

/** The types that have a rule of one's own which says the same. */
const asCustom: Record<number, CustomCycle> = {
  [CycleType.weekly]: CustomCycle.weeks,
  [CycleType.monthly]: CustomCycle.months,
};

/** The last day of a series for which none was chosen: the seventh round is over then. */
export function defaultCycleEnd(start: Date, { cycle_type = 0, cycle_info = {} }: Series): Date {
  const { weekday, date, month } = dayAfter(start);
  const rule = cycle_type === CycleType.custom ? cycle_info : { cycle_custom_type: asCustom[cycle_type] };
  const rounds = 6 * intervalOf(rule);
  const latest = Math.max(0, ...optionsOf(rule));
  const after = (days: number) => endOfDay(new Date(start.getTime() + days * dayLength));
  const afterMonths = (day: number) => {
    const last = month + rounds;
    const midnight = Date.UTC(Math.floor(last / 12), last % 12, Math.min(day, lengthOf(last)));
    return endOfDay(new Date(midnight - zone));
  };
  if (cycle_type === CycleType.workdays) return after({ 5: 10, 6: 10, 7: 9 }[weekday] ?? 8);
  if (rule.cycle_custom_type === CustomCycle.weeks) return after(7 * rounds + Math.max(0, latest - weekday));
  if (rule.cycle_custom_type === CustomCycle.months) return afterMonths(Math.max(date, latest));
  if (rule.cycle_custom_type === CustomCycle.monthsByWeekday) return afterMonths(date);
  return after(rounds);
}

/** A series that starts on another day: its weekday or day of the month goes along, and it ends on another one. */
export function movedCycle({ cycle_type, cycle_info }: Series, from: Date, to: Date): CycleInfo | undefined {
  if (!cycle_type || !cycle_info || endOfDay(from).getTime() === endOfDay(to).getTime()) return cycle_info;
  const moved = { ...cycle_info };
  const part = { [CustomCycle.weeks]: 'weekday', [CustomCycle.months]: 'date' } as const;
  const goesAlong =
    cycle_type === CycleType.custom && part[cycle_info.cycle_custom_type as keyof typeof part];
  if (goesAlong) {
    const [before, now] = [dayAfter(from)[goesAlong], dayAfter(to)[goesAlong]];
    const others = optionsOf(cycle_info).filter((option) => option !== before);
    moved.cycle_custom_options = others.includes(now) ? others : [...others, now];
  }
  if (cycle_info.cycle_end?.[0] === CycleEnd.day) {
    const end = defaultCycleEnd(to, { cycle_type, cycle_info: moved });
    moved.cycle_end = [CycleEnd.day, Math.floor(end.getTime() / 1000)];
  }
  return moved;
}

/** What the types are called for a meeting with this start, by `CycleType`. */
export function cycleNames(start: Date): string[] {
  const { weekday, date } = dayAfter(start);
  return ['不重复', '每天', '每个工作日', `每周${WEEKDAYS[weekday - 1]}`, `每月${date}日`, '自定义'];
}

/** 每周周三一场 */
export function cycleText({ start_time, cycle_type = CycleType.once }: OrderModel): string {
  const start = fromWire(start_time);
  if (!start) return '';
  const { weekday, date } = dayAfter(start);
  const weekly = `每周${WEEKDAYS[weekday - 1]}一场`;
  return ['', '每天一场', '每个工作日一场', weekly, `每月${date}号一场`, '自定义'][cycle_type] ?? '';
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
export const ruleText = (series: OrderModel) =>
  series.cycle_type === CycleType.custom ? customCycleText(series.cycle_info ?? {}) : cycleText(series);
