import { beforeEach, expect, test, vi } from 'vitest';
import type { Variant } from '../../../service/variants';
import { useService } from '../../../tests/support/client';
import { CycleType } from '../../api/records/recurrence';
import type { OrderModel } from '../../api/records/reservation';
import { editorOrderMeeting, httpCreateOrderMeeting, httpDeleteOrderMeeting } from '../../api/reservations';
import { clock } from '../../core/clock';
import type { PagedList } from '../../core/PagedList';
import { userDefault } from '../../core/UserDefault';
import * as alerts from '../../ui/overlays/alerts';
import { deleteOrderMeeting } from './cancelling';
import { loadLatest, showOwnChange } from './latest';
import { addOwnChange, withOwnChanges } from './ownChanges';
import { meetingsOfSeries, nextOfSeries, plannedMeetings } from './planned';

const server = useService();
const setVariants = (...variants: Variant[]) => server.dev('variants', { variants });

beforeEach(async () => {
  vi.spyOn(clock, 'pause').mockReturnValue(0);
  await server.dev('reset', {});
  await server.signIn(12);
});

const plan: OrderModel = { theme: '周会', start_time: '2099-01-05 09:00:00', duration: 1800 };
const daily = { ...plan, cycle_type: CycleType.daily, cycle_info: { cycle_end: [1, 12] } };

async function create(order: OrderModel) {
  const reply = await httpCreateOrderMeeting(order);
  if (!reply.ok) throw new Error(reply.error.msg);
  return reply.value;
}

/** Saves a meeting as the form does. */
async function save(before: OrderModel, changes: OrderModel, isSeries = false) {
  const reply = await editorOrderMeeting({ ...before, ...changes });
  if (!reply.ok) throw new Error(reply.error.msg);
  const after = { ...before, ...changes, ...reply.value };
  await showOwnChange({ before, after, isSeries });
  return after;
}

async function cancel(before: OrderModel, isSeries = false) {
  const { reserve_id, cycle_id } = before;
  await httpDeleteOrderMeeting({ reserve_id, cycle_id: isSeries ? cycle_id : undefined });
  await showOwnChange({ before, isSeries });
}

/**
 * Returns the theme and the start of the listed meetings that this test has created. They are in 2099, unlike the
 * samples.
 */
async function listed(list: Pick<PagedList<OrderModel>, 'rows' | 'reload'> = plannedMeetings()) {
  await list.reload();
  return list.rows.value
    .filter(({ start_time = '' }) => start_time > '2099')
    .map(({ theme, start_time }) => `${theme} ${start_time?.slice(8, 16)}`);
}

const cases: [string, Variant[]][] = [
  ['up-to-date lists', []],
  ['late lists', ['lateLists']],
  ['late lists and new ids', ['lateLists', 'newReserveId']],
  ['late lists and reused ids', ['lateLists', 'reusedReserveId']],
];

test.each(cases)('shows what this device has saved and cancelled, with %s', async (_, variants) => {
  await setVariants(...variants);
  const created = await create(plan);
  addOwnChange({ after: created });
  expect(await listed()).toEqual(['周会 05 09:00']);
  const renamed = await save(created, { theme: '例会' });
  expect(await listed()).toEqual(['例会 05 09:00']);
  const moved = await save(renamed, { start_time: '2099-01-06 10:00:00' });
  expect(await listed()).toEqual(['例会 06 10:00']);
  await cancel(moved);
  expect(await listed()).toEqual([]);
});

test.each(cases)('shows the changes to a series and to one of its meetings, with %s', async (_, variants) => {
  const first = await create(daily);
  await setVariants(...variants);
  const series = () => listed(meetingsOfSeries(first.cycle_id));
  const changed = await save(first, { theme: '站会', start_time: '2099-01-05 10:00:00' }, true);
  expect((await series()).slice(0, 2)).toEqual(['站会 05 10:00', '站会 06 10:00']);
  const openPage = new AbortController();
  const shown = meetingsOfSeries(first.cycle_id, openPage.signal);
  await shown.reload();
  const second = shown.rows.value[1]!;
  await save(second, { theme: '单独', cycle_id: '' });
  expect(shown.rows.value.map(({ theme }) => theme)).not.toContain('单独');
  expect(shown.rows.value[0]?.cycle_count).toBe(11);
  expect(await listed()).toContain('单独 06 10:00');
  await cancel(changed);
  expect(shown.rows.value[0]?.start_time).toBe('2099-01-07 10:00:00');
  expect(await listed()).toEqual(['单独 06 10:00', '站会 07 10:00']);
  expect((await loadLatest(changed, true)) as object).toMatchObject({
    value: { start_time: '2099-01-07 10:00:00' },
  });
  await cancel(shown.rows.value[0]!, true);
  expect(await listed()).toEqual(['单独 06 10:00']);
  openPage.abort();
});

test('applies the changes of this device to the lists for 30 s', () => {
  const order = { ...plan, reserve_id: 'R' };
  let now = 0;
  const time = { now: () => now, elapsed: () => now, setTimer: () => 0, clearTimer: () => {} };
  clock.use(time);
  userDefault.userid.value = 'another user';
  addOwnChange({ before: order });
  now = 29_999;
  expect(withOwnChanges([order])).toEqual([]);
  now = 30_000;
  expect(withOwnChanges([order])).toEqual([order]);
  clock.use();
});

test('finds the next meeting of a series that the service lists in reverse order', async () => {
  await setVariants('reversedSeries');
  const { cycle_id } = await create(daily);
  const series = meetingsOfSeries(cycle_id);
  await series.reload();
  expect(nextOfSeries(series)).toBeUndefined();
  while (series.hasMore.value) await series.nextPage();
  expect(nextOfSeries(series)?.start_time).toBe(plan.start_time);
});

test.each([
  ['one meeting of a series, although its id now belongs to the next one', daily, 'handled', '06'],
  ['only one, also if the user has to press the button again', daily, 'handled during an outage', '06'],
  ['no meeting of a series if the request was lost', daily, 'lost', '05'],
  ['no single meeting if all requests were lost', plan, 'lost', '05'],
])('without a response, cancels %s', async (_, created, request, day) => {
  await setVariants('reusedReserveId');
  vi.spyOn(alerts, 'showAlert').mockResolvedValue(true);
  const order = await create(created);
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const isCancellation = init.method === 'DELETE';
    if (isCancellation && request !== 'lost') await fetch(url, init);
    if (isCancellation || request === 'handled during an outage') throw new TypeError('no response');
    return fetch(url, init);
  });
  const isCancelled = await deleteOrderMeeting(order);
  vi.stubGlobal('fetch', fetch);
  expect(isCancelled).toBe(request === 'handled');
  if (request === 'handled during an outage') expect(await deleteOrderMeeting(order)).toBe(true);
  expect(await listed()).toEqual([`周会 ${day} 09:00`]);
});
