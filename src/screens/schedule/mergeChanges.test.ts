import { expect, test } from 'vitest';
import type { OrderModel } from '../../api/records/reservation';
import { hasAllChanges, mergeChanges } from './mergeChanges';

const before: OrderModel = {
  theme: '周会',
  duration: 1800,
  password: '',
  settings: { is_enable_waiting_room: 0, is_allow_join_before_host: 1 },
};

test.each<[string, own: OrderModel, service: OrderModel, merged: OrderModel, conflicts: string[]]>([
  ['different fields', { theme: '例会' }, { duration: 3600 }, { theme: '例会', duration: 3600 }, []],
  [
    'different settings',
    { settings: { is_enable_waiting_room: 1, is_allow_join_before_host: 1 } },
    { settings: { is_enable_waiting_room: 0, is_allow_join_before_host: 0 } },
    { settings: { is_enable_waiting_room: 1, is_allow_join_before_host: 0 } },
    [],
  ],
  ['the same field in the same way', { duration: 3600 }, { duration: 3600 }, { duration: 3600 }, []],
  ['the same field', { duration: 3600 }, { duration: 900 }, { duration: 900 }, ['duration']],
  ['nothing, with an absent password', {}, { password: undefined }, { password: undefined }, []],
])('merges a meeting of which two devices have changed %s', (_, own, service, merged, conflicts) => {
  const result = mergeChanges(before, { ...before, ...own }, { ...before, ...service });
  expect([result.order, result.conflicts]).toEqual([{ ...before, ...merged }, conflicts]);
});

test("if both devices have changed a field and the user confirms it, uses this device's value", () => {
  const own = { ...before, duration: 3600 };
  expect(mergeChanges(before, own, { ...before, duration: 900 }, true).order.duration).toBe(3600);
});

test('recognises saved changes if the service leaves out fields that are 0', () => {
  const own = { ...before, theme: '例会' };
  const stored = (theme: string): OrderModel => ({ theme, duration: 1800 });
  expect(['例会', '周会'].map((theme) => hasAllChanges(before, own, stored(theme)))).toEqual([true, false]);
});
