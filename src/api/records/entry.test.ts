import { expect, test } from 'vitest';
import { clock } from '../../core/clock';
import { TestTime } from '../../core/TestTime';
import { mayJoin } from './entry';

test.each([
  ['runs and is open', { status: 1, settings: { is_allow_join_before_host: 1 } }, true],
  ['runs without its host', { status: 1, settings: { is_allow_join_before_host: 0 } }, false],
  ['begins in half an hour', { status: 0, start_time: 1800 }, true],
  ['begins later', { status: 0, start_time: 1801 }, false],
  [
    'begins soon, but only with its host',
    { start_time: 1, settings: { is_allow_join_before_host: 0 } },
    false,
  ],
])('offers to join a meeting that %s: %j', (_, meeting, isOffered) => {
  new TestTime(0);
  expect(mayJoin(meeting)).toBe(isOffered);
  clock.use();
});
