import { expect, test } from 'vitest';
import { groupByMonth, headerTitle } from './CycleMeetListViewModel';
import { updatedSeries } from './latest';

test('groups the meetings of a series by month, in the order of the service', () => {
  const starts = ['2026-01-05', '2026-01-12', '2026-02-02', '2026-01-19', '2027-01-04'];
  const orders = starts.map((day) => ({ reserve_id: day, start_time: `${day} 09:00:00` }));
  const months = groupByMonth(orders).map(({ title, note, items }) => [title, note, items.length]);
  expect(months).toEqual([
    ['1月', '2026年', 2],
    ['2月', '2026年', 1],
    ['1月', '2026年', 1],
    ['1月', '2027年', 1],
  ]);
});

test('a series keeps its rule if the next meeting has none', () => {
  const opened = {
    theme: '例会',
    cycle_id: 'C',
    cycle_type: 3,
    cycle_end: '2026-06-26 09:00:00',
    cycle_count: 8,
  };
  const single = { theme: '周会', cycle_id: '', cycle_type: 0, cycle_count: 0 };
  expect(updatedSeries(opened)).toEqual(opened);
  expect(updatedSeries(opened, single)).toEqual({ ...opened, theme: '周会' });
  expect(updatedSeries(opened, { cycle_type: 1, cycle_count: 5 })).toEqual({
    ...opened,
    cycle_type: 1,
    cycle_count: 5,
  });
});

test('describes the rule and the end of a series', () => {
  const series = { start_time: '2024-05-08 09:00:00', cycle_end: '2024-06-26 09:00:00', cycle_count: 8 };
  const rule = { cycle_interval: 1, cycle_custom_type: 4, cycle_custom_options: [6, 5] };
  expect(headerTitle({ ...series, cycle_type: 3 })).toBe('每周周三一场，结束于2024年06月26日 剩余8场');
  expect(headerTitle({ cycle_count: 2, cycle_type: 5, cycle_info: rule })).toBe(
    '每1月的最后一个周五开会，剩余2场',
  );
});
