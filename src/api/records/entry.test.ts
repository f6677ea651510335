import { expect, test } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { mayJoin } from './entry';

test.each([
  ['is running', { status: 1, settings: { is_allow_join_before_host: 1 } }, true],
  ['is running and needs its host', { status: 1, settings: { is_allow_join_before_host: 0 } }, false],
  ['begins in 30 minutes', { status: 0, start_time: 1800 }, true],
  ['begins later', { status: 0, start_time: 1801 }, false],
  ['begins soon and needs its host', { start_time: 1, settings: { is_allow_join_before_host: 0 } }, false],
])('a meeting that %s can be joined: %j → %s', (_, meeting, isOffered) => {
  new TestTime(0);
  expect(mayJoin(meeting)).toBe(isOffered);
  clock.use();
});
