import { afterEach, beforeEach, expect, test } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import type { OrderModel } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { addBeJoinMeeting, getBeJoinMeeting } from '../../core/localLists';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import { badgeFor, groupByDay, removePastOrders, timeAndNumber } from './orders';

const order = (uuid: string, start_time: string, more: OrderModel = {}): OrderModel => ({
  uuid,
  start_time,
  reserve_id: uuid,
  ...more,
});
const add = (uuid: string, start_time: string) =>
  addBeJoinMeeting(JSON.stringify({ uuid, start_time, reserve_id: '' }), uuid);

beforeEach(() => {
  clock.use(new TestTime(Date.parse('2026-03-05T09:00:00+08:00')));
  userDefault.open(memoryStore());
});
afterEach(() => clock.use());

test('groups scheduled and join-later meetings by day, and gives them badges', () => {
  add('added', '2026-03-05 08:00:00');
  add('both', '2026-03-05 10:00:00');
  addBeJoinMeeting('{"uuid":', 'broken');
  const days = groupByDay([
    order('tomorrow', '2026-03-06 08:00:00'),
    order('both', '2026-03-05 10:00:00'),
    order('later', '2026-03-05 12:00:00'),
    order('running', '2026-03-05 11:00:00', { status: 2 }),
  ]);
  const badges = days.map((day) => day.orders.map((one) => [one.uuid, badgeFor(day)(one)]));
  expect(badges).toEqual([
    [
      ['added', '待加入'],
      ['both', '待开始'],
      ['running', '已开始'],
      ['later', undefined],
    ],
    [['tomorrow', undefined]],
  ]);
});

test('removes a meeting from the join-later list once its day is over', () => {
  add('yesterday', '2026-03-04 23:59:59');
  add('today', '2026-03-05 00:00:00');
  add('undated', '');
  removePastOrders();
  expect(Object.keys(getBeJoinMeeting())).toEqual(['today', 'undated']);
});

test.each([
  ['12345678', '09:07 - 10:37  1234-5678'],
  ['123456789', '09:07 - 10:37  1234-5678-9'],
  ['12345678901', '09:07 - 10:37  1234-5678-901'],
])('displays the time and all digits of the number %s', (confid, shown) => {
  expect(timeAndNumber(order('1', '2026-03-05 09:07:00', { duration: 5400, confid }))).toBe(shown);
});
