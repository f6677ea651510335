import { expect, it } from 'vitest';
import {
  customCycleText,
  cycleNames,
  cycleText,
  defaultCycleEnd,
  firstOptions,
  frequencyText,
  movedCycle,
  occurrences,
  weekdayText,
} from './recurrence';

const until = (day: string) => [0, Date.parse(`${day}T23:59:59+08:00`) / 1000];
const custom = (type: number, interval: number, options: number[], end?: number[]) => ({
  cycle_custom_type: type,
  cycle_interval: interval,
  cycle_custom_options: options,
  cycle_end: end,
});

// 2026-03-04 is a Wednesday.
it.each([
  ['once', '2026-03-04', 0, undefined, ['03-04']],
  ['every day, by count', '2026-03-04', 1, { cycle_end: [1, 3] }, ['03-04', '03-05', '03-06']],
  ['working days', '2026-03-05', 2, { cycle_end: [1, 3] }, ['03-05', '03-06', '03-09']],
  ['weekly, to a day', '2026-03-04', 3, { cycle_end: until('2026-03-18') }, ['03-04', '03-11', '03-18']],
  [
    'monthly, on shorter months’ last day',
    '2026-01-31',
    4,
    { cycle_end: [1, 3] },
    ['01-31', '02-28', '03-31'],
  ],
  ['every 2 days', '2026-03-04', 5, custom(1, 2, [], [1, 3]), ['03-04', '03-06', '03-08']],
  ['every 2 weeks', '2026-03-04', 5, custom(2, 2, [3, 1], [1, 4]), ['03-04', '03-16', '03-18', '03-30']],
  [
    'on days of the month',
    '2026-03-04',
    5,
    custom(3, 1, [31, 15], [1, 4]),
    ['03-15', '03-31', '04-15', '05-15'],
  ],
  ['on the third Friday', '2026-03-04', 5, custom(4, 1, [3, 5], [1, 2]), ['03-20', '04-17']],
  ['on the last Friday', '2026-03-04', 5, custom(4, 2, [6, 5], [1, 2]), ['03-27', '05-29']],
])('finds the meetings of a series: %s', (_, start, cycle_type, cycle_info, days) => {
  const found = occurrences({ start_time: `${start} 00:30:00`, cycle_type, cycle_info });
  expect(found).toEqual(days.map((day) => `2026-${day} 00:30:00`));
});

/** Early in the morning there is the evening before in most of the world. */
const morning = (day: string) => new Date(`${day}T00:30:00+08:00`);

it.each([
  ['every day', '2026-03-04', 1, undefined, '2026-03-10'],
  ['working days from a Monday', '2026-03-02', 2, undefined, '2026-03-10'],
  ['working days from a Friday', '2026-03-06', 2, undefined, '2026-03-16'],
  ['working days from a Sunday', '2026-03-08', 2, undefined, '2026-03-17'],
  ['weekly', '2026-03-04', 3, undefined, '2026-04-15'],
  ['monthly, where the last month is shorter', '2026-08-31', 4, undefined, '2027-02-28'],
  ['every 2 days', '2026-03-04', 5, custom(1, 2, []), '2026-03-16'],
  ['weekly to a later weekday', '2026-03-02', 5, custom(2, 1, [1, 3]), '2026-04-15'],
  ['weekly from the latest weekday', '2026-03-04', 5, custom(2, 1, [1, 3]), '2026-04-15'],
  ['on a later day of the month', '2026-01-15', 5, custom(3, 1, [31]), '2026-07-31'],
  ['on a day that the last month lacks', '2026-08-31', 5, custom(3, 1, [30]), '2027-02-28'],
  ['on the third Friday', '2026-01-16', 5, custom(4, 2, [3, 5]), '2027-01-16'],
])('ends a series after its seventh round: %s', (_, start, cycle_type, cycle_info, end) => {
  const found = defaultCycleEnd(morning(start), { cycle_type, cycle_info });
  expect(found).toEqual(new Date(`${end}T23:59:59+08:00`));
});

it.each([
  // From a Wednesday to a Thursday, the 5th.
  ['its weekday', custom(2, 1, [3, 5], [1, 4]), custom(2, 1, [5, 4], [1, 4])],
  ['its day of the month', custom(3, 1, [4, 5], [1, 4]), custom(3, 1, [5], [1, 4])],
  ['not the third Friday', custom(4, 1, [3, 5], [1, 4]), custom(4, 1, [3, 5], [1, 4])],
  ['its last day', custom(1, 1, [], until('2026-05-01')), custom(1, 1, [], until('2026-03-11'))],
])('a start that moves takes along %s', (_, before, after) => {
  const series = { cycle_type: 5, cycle_info: before };
  expect(movedCycle(series, morning('2026-03-04'), morning('2026-03-05'))).toEqual(after);
});

it('describes a series', () => {
  const start = morning('2026-03-04');
  expect(cycleNames(start).slice(3)).toEqual(['每周周三', '每月4日', '自定义']);
  const order = { start_time: '2026-03-04 00:30:00' };
  expect([0, 3, 4].map((cycle_type) => cycleText({ ...order, cycle_type }))).toEqual([
    '',
    '每周周三一场',
    '每月4号一场',
  ]);
  const rules = [custom(1, 1, []), custom(2, 2, [3, 1]), custom(3, 1, [1, 15]), custom(4, 1, [6, 5])];
  expect(rules.map(customCycleText)).toEqual([
    '每1天开会',
    '每2周的周三、周一开会',
    '每1月的1日、15日开会',
    '每1月的最后一个周五开会',
  ]);
  expect(frequencyText(custom(4, 3, [6, 5]))).toBe('每3月');
  expect(weekdayText(firstOptions(4, morning('2026-05-15')))).toBe('第三个 周五');
});
