import { expect, it } from 'vitest';
import { occurrences } from './recurrence';

const until = (day: string) => [0, Date.parse(`${day}T23:59:59+08:00`) / 1000];
const custom = (type: number, interval: number, options: number[], end: number[]) => ({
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
