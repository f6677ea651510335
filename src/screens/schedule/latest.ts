import type { OrderModel } from '../../api/records/reservation';
import type { PagedList } from '../../core/PagedList';
import { failed, ok, type Result } from '../../core/result';
import { meetingsOfSeries, plannedMeetings } from './planned';

/** A series as its next meeting tells it now; that may come without the rule, as a single meeting does. */
export function seriesNow(opened: OrderModel = {}, next: OrderModel = {}): OrderModel {
  const { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count } = opened;
  const rule = { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count };
  return { ...opened, ...next, ...(!next.cycle_type && rule) };
}

type Found = Result<OrderModel, { msg: string }>;

/** Neither the list of what is planned nor its series has it. */
export const GONE = { msg: '会议已取消或已结束' };

/** The first meeting that fits, on whatever page it is. */
async function find(
  list: Pick<PagedList<OrderModel>, 'rows' | 'hasMore' | 'failure' | 'nextPage'>,
  fits: (order: OrderModel) => boolean,
): Promise<Found> {
  while (list.hasMore.value) {
    await list.nextPage();
    const found = list.rows.value.find(fits);
    if (found) return ok(found);
    if (list.failure.value) return failed(list.failure.value);
  }
  return failed(GONE);
}

/** A planned meeting, or its whole series, as it is now: another device may have changed it. */
export async function latest(order: OrderModel, isSeries: boolean): Promise<Found> {
  const { reserve_id, cycle_id } = order;
  const isThis = (other: OrderModel) => other.reserve_id === reserve_id;
  if (cycle_id && isSeries) return find(plannedMeetings(), (other) => other.cycle_id === cycle_id);
  const inSeries = cycle_id ? await find(meetingsOfSeries(cycle_id), isThis) : failed(GONE);
  if (inSeries.ok) return ok(seriesNow(order, inSeries.value));
  // one that was changed alone has left its series
  return inSeries.error === GONE ? find(plannedMeetings(), isThis) : inSeries;
}
