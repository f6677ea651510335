/*
 * Tests the rules for the start of a meeting without any wheels on the screen. Like the picker,
 * the first test keeps two things apart: the parts that the user chose and the date that is shown.
 * Each turn changes one chosen part, and `turnWheel` makes the next date from both.
 */
import { expect, test } from 'vitest';
import { formatToNormal2, formatToTime1 } from '../../core/dates';
import { firstAllowedStart, isAllowedStart, partsOf, toHour12, toHour24, turnWheel } from './startTimes';

const at = (text: string) => new Date(text.replace(' ', 'T'));
/**
 * The position of a unit here is that of its part in `partsOf`.
 */
const WHEELS = '年月日时分';

// At 17:36, 8时 on the same day is over, so 18:06 is shown. If 30分 follows, the shown hour stays
// and gives 18:30. If 0分 and 6日 follow, the chosen 8 applies, as 08:00 is possible on the next
// day.
test.each([
  ['change one part', '2026-03-05 10:07', '2026-03-06 09:00', '8时', '2026/03/06 08:00'],
  ['show the last day of a shorter month', '2026-01-01 08:00', '2026-01-31 09:00', '2月', '2026/02/28 09:00'],
  ['return to the chosen day', '2026-01-01 08:00', '2026-01-31 09:00', '2月 3月', '2026/03/31 09:00'],
  ['keep 28 February', '2026-01-01 08:00', '2027-02-28 09:00', '2028年', '2028/02/28 09:00'],
  ['replace 29 February', '2026-01-01 08:00', '2028-02-29 09:00', '2029年', '2029/02/28 09:00'],
  ['show the earliest start', '2026-03-05 10:07', '2026-03-05 11:20', '10时', '2026/03/05 10:37'],
  ['accept the earliest start', '2026-03-05 10:07', '2026-03-05 10:50', '37分', '2026/03/05 10:37'],
  ['show a start after midnight', '2026-03-05 23:50', '2026-03-06 23:55', '5日', '2026/03/06 00:20'],
  ['show a start in the next year', '2026-12-31 23:50', '2027-01-01 09:00', '2026年', '2027/01/01 00:20'],
  ['apply a past time tomorrow', '2026-03-05 17:36', '2026-03-05 18:21', '8时 0分 6日', '2026/03/06 08:00'],
  ['change the earliest start', '2026-03-05 17:36', '2026-03-05 18:21', '8时 30分', '2026/03/05 18:30'],
])('the wheels %s', (_, now, before, turns, after) => {
  const nowAndSeconds = at(now).getTime() + 20_000;
  // Lives through all turns of a case. That is how 31 January becomes 28 February and then 31
  // March: the chosen day is still 31.
  const chosen: number[] = [...partsOf(at(before))];
  const shown = turns.split(' ').reduce((date, turn) => {
    const part = WHEELS.indexOf(turn.slice(-1));
    // `parseInt` stops at the unit, so 8时 gives 8.
    chosen[part] = Number.parseInt(turn, 10);
    return turnWheel(date, chosen, part, nowAndSeconds);
  }, at(before));
  expect(formatToNormal2(shown)).toBe(after);
});

test.each([
  ['10:07:00', '10:38:00'],
  ['10:07:59', '10:38:00'],
  ['23:30:00', '00:01:00'],
])('at %s, the first allowed start is %s', (time, first) => {
  const now = at(`2026-03-05 ${time}`).getTime();
  // The start must be more than half an hour ahead, so 10:37 isn't allowed at 10:07:00, but 10:38
  // is.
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
  // Every hour has to survive both conversions: 0 becomes 12 and, without the afternoon flag, 0
  // again.
  expect(hours.map((hour) => toHour24(toHour12(hour), hour >= 12))).toEqual(hours);
});
