import { expect, test } from 'vitest';
import { formatToTime1 } from '../../core/dates';
import { changePart, firstAllowedStart, isAllowedStart, partsOf, toHour12, toHour24 } from './startTimes';

const [YEAR, MONTH, DAY, HOUR, MINUTE] = [0, 1, 2, 3, 4];
const at = (text: string) => new Date(text.replace(' ', 'T'));

test.each([
  ['changes one part', '2026-03-05 10:07', '2026-03-06 09:00', HOUR, 8, '2026-03-06 08:00'],
  [
    'uses the last day of a shorter month',
    '2026-01-01 08:00',
    '2026-01-31 09:00',
    MONTH,
    2,
    '2026-02-28 09:00',
  ],
  [
    'keeps 28 February in a leap year',
    '2026-01-01 08:00',
    '2027-02-28 09:00',
    YEAR,
    2028,
    '2028-02-28 09:00',
  ],
  [
    'replaces 29 February in other years',
    '2026-01-01 08:00',
    '2028-02-29 09:00',
    YEAR,
    2029,
    '2029-02-28 09:00',
  ],
  [
    'returns the earliest start instead of an earlier date',
    '2026-03-05 10:07',
    '2026-03-05 11:20',
    HOUR,
    10,
    '2026-03-05 10:37',
  ],
  ['accepts the earliest start', '2026-03-05 10:07', '2026-03-05 10:50', MINUTE, 37, '2026-03-05 10:37'],
  [
    'returns an earliest start after midnight',
    '2026-03-05 23:50',
    '2026-03-06 23:55',
    DAY,
    5,
    '2026-03-06 00:20',
  ],
  [
    'returns an earliest start in the next year',
    '2026-12-31 23:50',
    '2027-01-01 09:00',
    YEAR,
    2026,
    '2027-01-01 00:20',
  ],
])('changePart %s', (_, now, before, part, value, after) => {
  const nowAndSeconds = at(now).getTime() + 20_000;
  expect(partsOf(changePart(at(before), part, value, nowAndSeconds))).toEqual(partsOf(at(after)));
});

test.each([
  ['10:07:00', '10:38:00'],
  ['10:07:59', '10:38:00'],
  ['23:30:00', '00:01:00'],
])('at %s, the first allowed start is %s', (time, first) => {
  const now = at(`2026-03-05 ${time}`).getTime();
  const found = firstAllowedStart(now);
  expect(formatToTime1(found)).toBe(first);
  expect([found.getTime(), found.getTime() - 60_000].map((ms) => isAllowedStart(new Date(ms), now))).toEqual([
    true,
    false,
  ]);
});

test('converts hours to the 12-hour clock and back', () => {
  const hours = Array.from({ length: 24 }, (_, hour) => hour);
  expect([0, 1, 11, 12, 13, 23].map(toHour12)).toEqual([12, 1, 11, 12, 1, 11]);
  expect(hours.map((hour) => toHour24(toHour12(hour), hour >= 12))).toEqual(hours);
});
