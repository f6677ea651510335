import { expect, test } from 'vitest';
import { daysInMonth, fromWire, isCurrentDay, isTomorrow, isYesterday, timeZoneOf, toWire } from './dates';

const now = new Date(2024, 2, 5, 9, 7, 3).getTime();

test.each([
  [new Date(2024, 2, 4, 23, 59, 59, 500), 'yesterday'],
  [new Date(2024, 2, 5, 0, 0, 0), 'today'],
  [new Date(2024, 2, 5, 23, 59, 59, 500), 'today'],
  [new Date(2024, 2, 6, 0, 0, 0), 'tomorrow'],
  [new Date(2024, 2, 7, 0, 0, 0), 'none'],
])('finds the day of %s relative to now: %s', (date, day) => {
  const days = { yesterday: isYesterday, today: isCurrentDay, tomorrow: isTomorrow };
  const found = Object.entries(days).flatMap(([name, test]) => (test(date, now) ? name : []));
  expect(found).toEqual(day === 'none' ? [] : [day]);
});

test('returns the days of February in leap years', () => {
  expect([1900, 2000, 2023, 2024].map((year) => daysInMonth(year, 2))).toEqual([28, 29, 28, 29]);
});

test('reads and writes times of the service in UTC+8, whatever the time zone of the device is', () => {
  const date = fromWire('2024-03-05 01:07:03');
  expect(date?.toISOString()).toBe('2024-03-04T17:07:03.000Z');
  expect(toWire(date as Date)).toBe('2024-03-05 01:07:03');
  expect(fromWire('soon')).toBeUndefined();
});

test.each([
  [-480, 'GMT+08:00', /^北京$/],
  [210, 'GMT-03:30', /./],
])('names the time zone with the offset %i minutes', (behind, offset, name) => {
  const date = Object.assign(new Date(now), { getTimezoneOffset: () => behind });
  expect(timeZoneOf(date)).toEqual({ offset, name: expect.stringMatching(name) });
});
