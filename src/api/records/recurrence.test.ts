import { expect, it } from 'vitest';
import { toWire } from '../../core/dates';
import { CustomCycle, moveRule, occurrences, rescheduleSeries, ruleToStore } from './recurrence';
import {
  customCycleText,
  cycleNames,
  firstOptions,
  frequencyText,
  ruleText,
  weekdayText,
} from './recurrenceText';
import type { CycleInfo } from './reservation';

const times = (count: number) => ({ cycle_end: [1, count] });
const until = (day: string) => ({ cycle_end: [0, Date.parse(`${day}T23:59:59+08:00`) / 1000] });
const custom = (type: number, interval: number, options: number[], end?: CycleInfo) => ({
  cycle_custom_type: type,
  cycle_interval: interval,
  cycle_custom_options: options,
  ...end,
});

interface Change {
  /** The days on which a meeting was cancelled or changed alone. */
  excludedDays?: string[];
  /** The number of past meetings. The series starts with the next one. */
  over?: number;
  /** The day to which the series is moved. */
  to?: string;
  /** The day to which the series is moved afterwards. */
  last?: string;
  /** The time zone of the device. */
  zone?: string;
}

// 2026-03-04 is a Wednesday. All meetings begin at 00:30 in UTC+8, which is the previous day in most time zones.
it.each<[string, string, number, CycleInfo | undefined, Change, string, string]>([
  ['once', '2026-03-04', 0, undefined, {}, '03-04', ''],
  ['every day', '2026-03-04', 1, times(3), {}, '03-04 03-05 03-06', '每天一场'],
  ['working days', '2026-03-05', 2, times(3), {}, '03-05 03-06 03-09', '每个工作日一场'],
  ['weekly, to a day', '2026-03-04', 3, until('2026-03-18'), {}, '03-04 03-11 03-18', '每周周三一场'],
  ['every 2 days', '2026-03-04', 5, custom(1, 2, [], times(3)), {}, '03-04 03-06 03-08', '每2天开会'],
  [
    'every 2 weeks',
    '2026-03-04',
    5,
    custom(2, 2, [3, 1], times(4)),
    {},
    '03-04 03-16 03-18 03-30',
    '每2周的周三、周一开会',
  ],
  [
    'on days of the month',
    '2026-03-04',
    5,
    custom(3, 1, [31, 15], times(4)),
    {},
    '03-15 03-31 04-15 05-15',
    '每1月的31日、15日开会',
  ],
  [
    'on the last Friday',
    '2026-03-04',
    5,
    custom(4, 2, [6, 5], times(2)),
    {},
    '03-27 05-29',
    '每2月的最后一个周五开会',
  ],

  ['month ends', '2026-01-31', 4, times(4), {}, '01-31 02-28 03-31 04-30', '每月31号一场'],
  [
    'month ends, from February on',
    '2026-02-28',
    4,
    { ...times(4), cycle_custom_options: [31] },
    { over: 1 },
    '02-28 03-31 04-30',
    '每月31号一场',
  ],
  ['a leap day', '2028-01-30', 4, times(3), {}, '01-30 02-29 03-30', '每月30号一场'],
  [
    'on leap days alone',
    '2028-02-29',
    5,
    custom(3, 12, [29], times(2)),
    {},
    '02-29 02-29',
    '每12月的29日开会',
  ],

  [
    'moved by a day',
    '2026-03-04',
    1,
    until('2026-03-06'),
    { to: '2026-03-05' },
    '03-05 03-06 03-07',
    '每天一场',
  ],
  ['moved, by count', '2026-03-04', 3, times(2), { to: '2026-03-05' }, '03-05 03-12', '每周周四一场'],
  [
    'moved over a weekend',
    '2026-03-02',
    2,
    until('2026-03-06'),
    { to: '2026-03-03' },
    '03-03 03-04 03-05 03-06 03-09',
    '每个工作日一场',
  ],
  [
    'moved to another weekday',
    '2026-03-04',
    5,
    custom(2, 1, [3, 5], times(3)),
    { to: '2026-03-05' },
    '03-05 03-06 03-12',
    '每1周的周五、周四开会',
  ],
  [
    'moved to another of its weekdays',
    '2026-03-04',
    5,
    custom(2, 1, [3, 5], until('2026-03-13')),
    { to: '2026-03-06' },
    '03-06 03-11 03-13 03-18',
    '每1周的周三、周五开会',
  ],
  [
    'moved from one end of a month to another',
    '2026-01-31',
    4,
    times(3),
    { to: '2026-02-28' },
    '02-28 03-31 04-30',
    '每月31号一场',
  ],
  [
    'moved to another day of the month',
    '2026-03-04',
    5,
    custom(3, 1, [4, 20], times(3)),
    { to: '2026-03-05' },
    '03-05 03-20 04-05',
    '每1月的20日、5日开会',
  ],
  [
    'moved from the end of a month',
    '2026-02-28',
    4,
    { ...until('2026-04-30'), cycle_custom_options: [31] },
    { to: '2026-03-05' },
    '03-05 04-05 05-05',
    '每月5号一场',
  ],
  [
    'moved from the last Friday to a Wednesday of that week',
    '2026-03-27',
    5,
    custom(4, 1, [6, 5], until('2026-04-24')),
    { to: '2026-03-25' },
    '03-25 04-29',
    '每1月的最后一个周三开会',
  ],
  [
    'moved from the last Friday to a Wednesday before',
    '2026-03-27',
    5,
    custom(4, 1, [6, 5], times(2)),
    { to: '2026-03-18' },
    '03-18 04-15',
    '每1月的第三个周三开会',
  ],
  [
    'moved from the fourth Tuesday to the fifth',
    '2026-03-24',
    5,
    custom(4, 1, [4, 2], times(3)),
    { to: '2026-03-31' },
    '03-31 04-28 05-26',
    '每1月的最后一个周二开会',
  ],

  ['cancelled', '2026-03-04', 1, times(4), { excludedDays: ['2026-03-06'] }, '03-04 03-05 03-07', '每天一场'],
  [
    'cancelled, and then moved within its days',
    '2026-03-04',
    1,
    times(4),
    { excludedDays: ['2026-03-06'], to: '2026-03-05' },
    '03-05 03-07 03-08',
    '每天一场',
  ],
  [
    'cancelled, and then moved to other days',
    '2026-03-04',
    3,
    times(4),
    { excludedDays: ['2026-03-11'], to: '2026-03-05' },
    '03-05 03-19 03-26',
    '每周周四一场',
  ],
  [
    'cancelled, and then moved within the month',
    '2026-03-31',
    4,
    times(4),
    { excludedDays: ['2026-05-31'], to: '2026-03-17' },
    '03-17 04-17 06-17',
    '每月17号一场',
  ],
  [
    'two cancelled, and then moved past the first',
    '2026-03-02',
    5,
    custom(2, 1, [1, 4], times(6)),
    { excludedDays: ['2026-03-05', '2026-03-09'], to: '2026-03-06' },
    '03-06 03-12 03-19 03-20',
    '每1周的周四、周五开会',
  ],
  [
    'moved to the day that was cancelled',
    '2026-03-04',
    1,
    times(3),
    { excludedDays: ['2026-03-05'], to: '2026-03-05' },
    '03-05 03-06',
    '每天一场',
  ],
  [
    'moved past one that was cancelled, and back',
    '2026-03-04',
    1,
    until('2026-03-07'),
    { excludedDays: ['2026-03-05'], to: '2026-03-06', last: '2026-03-04' },
    '03-04 03-06 03-07',
    '每天一场',
  ],
  [
    'moved to the day of one that was cancelled, and back',
    '2026-03-04',
    3,
    times(4),
    { excludedDays: ['2026-03-11'], to: '2026-03-11', last: '2026-03-04' },
    '03-04 03-18 03-25',
    '每周周三一场',
  ],
  [
    'cancelled, moved to other days, and back',
    '2026-03-02',
    5,
    custom(2, 1, [1, 4], times(5)),
    { excludedDays: ['2026-03-05', '2026-03-09'], to: '2026-03-04', last: '2026-03-02' },
    '03-02 03-12 03-16',
    '每1周的周四、周一开会',
  ],

  ['another zone', '2026-03-07', 3, times(1), { zone: 'America/New_York' }, '03-07', '每周周五一场'],
  [
    'another zone, by a rule of one’s own',
    '2026-03-07',
    5,
    custom(2, 2, [6, 1], times(1)),
    { zone: 'America/New_York' },
    '03-07',
    '每2周的周五、周日开会',
  ],
  [
    'another zone, on the first of the month',
    '2026-03-01',
    4,
    times(1),
    { zone: 'America/New_York' },
    '03-01',
    '每月31号一场',
  ],
])(
  'calculates the dates of a series and describes its rule: %s',
  (_, start, cycle_type, cycle_info, change, days, text) => {
    const { excludedDays = [], over = 0, to = start, last = to, zone = 'Asia/Shanghai' } = change;
    process.env.TZ = zone;
    const at = (day: string) => new Date(`${day}T00:30:00+08:00`);
    const planned = { start_time: toWire(at(start)), cycle_type, cycle_info };
    let series = { ...planned, cycle_info: ruleToStore(planned) };
    const all = occurrences(series);
    const meetings = all
      .slice(0, all.length - over)
      .filter((one) => !excludedDays.includes(one.slice(0, 10)));
    let current = { meetings, excludedDays };
    let from = start;
    for (const day of [to, last]) {
      const before = current.meetings.map((start_time) => ({ ...series, start_time }));
      series = { ...series, start_time: toWire(at(day)), cycle_info: moveRule(series, at(from), at(day)) };
      current = rescheduleSeries(series, before, current.excludedDays);
      from = day;
    }
    expect(current.meetings.map((start_time) => start_time.slice(5))).toEqual(
      days.split(' ').map((day) => `${day} 00:30:00`),
    );
    expect(ruleText(series)).toBe(text);
  },
);

it('a series with a changed end keeps its excluded days', () => {
  const series = (count: number) => ({
    start_time: '2026-03-04 09:00:00',
    cycle_type: 1,
    cycle_info: times(count),
  });
  const { meetings } = rescheduleSeries(series(4), [series(3), {}], ['2026-03-05']);
  expect(meetings).toEqual(['2026-03-04 09:00:00', '2026-03-06 09:00:00', '2026-03-07 09:00:00']);
});

it('names the possible recurrences for a start time', () => {
  const start = new Date(2026, 4, 15);
  expect(cycleNames(start).slice(3)).toEqual(['每周周五', '每月15日', '自定义']);
  expect(weekdayText(firstOptions(CustomCycle.monthsByWeekday, start))).toBe('第三个 周五');
  expect(frequencyText(custom(4, 3, [6, 5]))).toBe('每3月');
  expect(customCycleText(custom(3, 1, [1, 15]))).toBe('每1月的1日、15日开会');
});
