import type { OrderModel } from '../../api/records/reservation';
import type { PagedList } from '../../core/PagedList';
import { failed, ok, type Result } from '../../core/result';
import { meetingsOfSeries, nextOfSeries, plannedMeetings } from './planned';

/** Updates the data of a series from its next meeting, which the service may return without the recurrence rule. */
export function updatedSeries(opened: OrderModel = {}, next: OrderModel = {}): OrderModel {
  const { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count } = opened;
  const rule = { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count };
  return { ...opened, ...next, ...(!next.cycle_type && rule) };
}

type Found = Result<OrderModel, { msg: string }>;

/** The error if a meeting is neither in the list of scheduled meetings nor in its series. */
export const GONE = { msg: '会议已取消或已结束' };

/** Loads the pages of a list until `find` returns a meeting. */
async function load(
  list: Pick<PagedList<OrderModel>, 'rows' | 'hasMore' | 'failure' | 'nextPage'>,
  find: () => OrderModel | undefined,
): Promise<Found> {
  while (list.hasMore.value) {
    await list.nextPage();
    const found = find();
    if (found) return ok(found);
    if (list.failure.value) return failed(list.failure.value);
  }
  return failed(GONE);
}

function findPlanned(isWanted: (order: OrderModel) => boolean) {
  const planned = plannedMeetings();
  return load(planned, () => planned.rows.value.find(isWanted));
}

/** Loads the current version of a scheduled meeting or of its whole series, which another device may have changed. */
export async function loadLatest(order: OrderModel, isSeries: boolean): Promise<Found> {
  const { reserve_id, cycle_id } = order;
  const isThis = (other: OrderModel) => other.reserve_id === reserve_id;
  if (!cycle_id) return findPlanned(isThis);
  if (isSeries) {
    const next = await findPlanned((other) => other.cycle_id === cycle_id);
    if (next.ok || next.error !== GONE) return next;
  }
  const series = meetingsOfSeries(cycle_id);
  const found = await load(series, () => (isSeries ? nextOfSeries(series) : series.rows.value.find(isThis)));
  if (found.ok) return ok(updatedSeries(order, found.value));
  // a meeting that was changed alone has left its series
  return found.error === GONE && !isSeries ? findPlanned(isThis) : found;
}
