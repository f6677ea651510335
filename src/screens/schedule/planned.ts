import { effect } from '@preact/signals';
import { type OrderModel, RESERVATION_RUNNING } from '../../api/records/reservation';
import { httpGetCycleMeetList, httpGetOrderMeetList } from '../../api/reservations';
import { onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { PagedList } from '../../core/PagedList';
import { withOwnChanges } from './ownChanges';
import { startOf, timesOf } from './times';

type Rows = Pick<PagedList<OrderModel>, 'rows'>;

/** Updates an open list at once when a meeting is saved or cancelled on this device. */
function followOwnChanges({ rows }: Rows, abortSignal?: AbortSignal, cycle_id?: string) {
  if (!abortSignal) return;
  const update = () => {
    rows.value = withOwnChanges(rows.peek(), cycle_id);
  };
  onAbort(abortSignal, effect(update));
}

/**
 * Creates the list of the user's scheduled meetings, with only the next one of each series. An open page passes its
 * `abortSignal`, so that changes on this device update the list at once.
 */
export function plannedMeetings(abortSignal?: AbortSignal) {
  const list = new PagedList({
    load: httpGetOrderMeetList,
    rowsOf: ({ data = [] }) => withOwnChanges(data.flatMap(({ list = [] }) => list)),
    pagesOf: ({ page }) => page?.page_count,
    keyOf: ({ reserve_id, uuid }) => reserve_id || uuid,
  });
  followOwnChanges(list, abortSignal);
  return list;
}

/** Creates the list of the remaining meetings of a series. For `abortSignal`, see `plannedMeetings`. */
export function meetingsOfSeries(cycle_id: string | undefined, abortSignal?: AbortSignal) {
  const list = new PagedList({
    load: (page) => httpGetCycleMeetList({ cycle_id, page }),
    rowsOf: (orders) => withOwnChanges(orders, cycle_id),
    keyOf: ({ reserve_id }) => reserve_id,
  });
  followOwnChanges(list, abortSignal, cycle_id);
  return list;
}

const isOver = (order: OrderModel) => {
  const times = timesOf(order);
  return times !== undefined && times.end.getTime() < clock.now() && order.status !== RESERVATION_RUNNING;
};

/**
 * Returns the earliest meeting of a series that isn't over. The service may list them in any order. If they aren't
 * sorted, the result is `undefined` until all pages are loaded.
 */
export function nextOfSeries({ rows, hasMore }: Pick<PagedList<OrderModel>, 'rows' | 'hasMore'>) {
  const orders = rows.value;
  const isSorted = orders.every((order, at) => at === 0 || startOf(orders[at - 1]!) <= startOf(order));
  if (!isSorted && hasMore.value) return undefined;
  return [...orders].sort((one, other) => startOf(one) - startOf(other)).find((order) => !isOver(order));
}
