import { afterEach, beforeEach, expect, test } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import type { OrderModel } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { addBeJoinMeeting, getBeJoinMeeting } from '../../core/localLists';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import { badgesOf, byDay, forgetPastOrders, timeAndNumber } from './orders';

/** Times are shown where the device is. */
process.env.TZ = 'Asia/Shanghai';

const order = (uuid: string, start_time: string, more: OrderModel = {}): OrderModel => ({
  uuid,
  start_time,
  reserve_id: uuid,
  ...more,
});
const keep = (uuid: string, start_time: string) =>
  addBeJoinMeeting(JSON.stringify({ uuid, start_time, reserve_id: '' }), uuid);

beforeEach(() => {
  clock.use(new TestTime(Date.parse('2026-03-05T09:00:00+08:00')));
  userDefault.open(memoryStore());
});
afterEach(() => clock.use());

test('kept and scheduled meetings stand once each under their day, and say how they are', () => {
  keep('kept', '2026-03-05 08:00:00');
  keep('both', '2026-03-05 10:00:00');
  addBeJoinMeeting('{"uuid":', 'broken');
  const days = byDay([
    order('tomorrow', '2026-03-06 08:00:00'),
    order('both', '2026-03-05 10:00:00'),
    order('later', '2026-03-05 12:00:00'),
    order('running', '2026-03-05 11:00:00', { status: 2 }),
  ]);
  const badges = days.map((day) => day.orders.map((one) => [one.uuid, badgesOf(day)(one)]));
  expect(badges).toEqual([
    [
      ['kept', '待加入'],
      ['both', '待开始'],
      ['running', '已开始'],
      ['later', undefined],
    ],
    [['tomorrow', undefined]],
  ]);
});

test('a kept meeting is forgotten after its day', () => {
  keep('yesterday', '2026-03-04 23:59:59');
  keep('today', '2026-03-05 00:00:00');
  keep('undated', '');
  forgetPastOrders();
  expect(Object.keys(getBeJoinMeeting())).toEqual(['today', 'undated']);
});

test.each([
  ['12345678', '09:07 - 10:37  1234-5678'],
  ['123456789', '09:07 - 10:37  1234-5678-9'],
  ['12345678901', '09:07 - 10:37  1234-5678-901'],
])('the number %s is shown whole', (confid, shown) => {
  expect(timeAndNumber(order('1', '2026-03-05 09:07:00', { duration: 5400, confid }))).toBe(shown);
});
