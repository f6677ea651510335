/*
 * Tests the pure date rules for wheels with a fixed `now` in each case: what a turned wheel leads
 * to, the first minute that is late enough, and the hours on a 12-hour clock.
 */
import { expect, test } from 'vitest';
import { formatToTime1 } from '../../core/dates';
import { firstLateEnough, hourOfDay, hourOnFace, isLateEnough, partsOf, turned } from './limits';

/**
 * Positions in the result of `partsOf`.
 */
const [YEAR, MONTH, DAY, HOUR, MINUTE] = [0, 1, 2, 3, 4];
/**
 * With a T and no zone, the text is read as local time, which `partsOf` also uses.
 */
const at = (text: string) => new Date(text.replace(' ', 'T'));

test.each([
  ['stays where it may', '2026-03-05 10:07', '2026-03-06 09:00', HOUR, 8, '2026-03-06 08:00'],
  [
    'goes to the last day of a short month',
    '2026-01-01 08:00',
    '2026-01-31 09:00',
    MONTH,
    2,
    '2026-02-28 09:00',
  ],
  ['knows leap years', '2026-01-01 08:00', '2027-02-28 09:00', YEAR, 2028, '2028-02-28 09:00'],
  ['leaves a leap day', '2026-01-01 08:00', '2028-02-29 09:00', YEAR, 2029, '2029-02-28 09:00'],
  ['is half an hour ahead', '2026-03-05 10:07', '2026-03-05 11:20', HOUR, 10, '2026-03-05 10:37'],
  ['may be exactly that', '2026-03-05 10:07', '2026-03-05 10:50', MINUTE, 37, '2026-03-05 10:37'],
  ['crosses midnight', '2026-03-05 23:50', '2026-03-06 23:55', DAY, 5, '2026-03-06 00:20'],
  ['crosses the year', '2026-12-31 23:50', '2027-01-01 09:00', YEAR, 2026, '2027-01-01 00:20'],
])('a turned wheel %s', (_, now, before, part, value, after) => {
  // The seconds must not count: 10:07:20 and half an hour is 10:37:20, but 10:37 is still
  // accepted.
  const nowAndSeconds = at(now).getTime() + 20_000;
  expect(partsOf(turned(at(before), part, value, nowAndSeconds))).toEqual(partsOf(at(after)));
});

test.each([
  ['10:07:00', '10:38:00'],
  ['10:07:59', '10:38:00'],
  ['23:30:00', '00:01:00'],
])('at %s the first minute more than half an hour ahead is %s', (time, first) => {
  // Exactly half an hour isn't enough for `isLateEnough`, so 10:07:00 leads to 10:38 and not to
  // 10:37. The minute before the found one has to fail.
  const now = at(`2026-03-05 ${time}`).getTime();
  const found = firstLateEnough(now);
  expect(formatToTime1(found)).toBe(first);
  expect([found.getTime(), found.getTime() - 60_000].map((ms) => isLateEnough(new Date(ms), now))).toEqual([
    true,
    false,
  ]);
});

test('midnight and noon are the 12 of their halves', () => {
  const hours = Array.from({ length: 24 }, (_, hour) => hour);
  expect([0, 1, 11, 12, 13, 23].map(hourOnFace)).toEqual([12, 1, 11, 12, 1, 11]);
  // The half of the day is needed for the way back, because 0 and 12 both show 12.
  expect(hours.map((hour) => hourOfDay(hourOnFace(hour), hour >= 12))).toEqual(hours);
});
