import type { OrderModel } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { MAX_READ_DELAY_MS, RecentlySaved } from '../../core/RecentlySaved';
import { mergeChanges } from './mergeChanges';

/** A scheduled meeting, or its whole series, that was saved or cancelled on this device. */
export interface OwnChange {
  /** Absent for a meeting that the lists may lack. */
  before?: OrderModel;
  /** Absent for a cancelled meeting. */
  after?: OrderModel;
  isSeries?: boolean;
}

const changes = new RecentlySaved<OwnChange>();

export function addOwnChange(change: OwnChange) {
  changes.add(change);
  clock.after(MAX_READ_DELAY_MS, () => EventBus.emit('reload_meeting_data'));
}

/**
 * Whether `latest` is the current version of `order`. The service may give a meeting a new `reserve_id` with each change, but
 * the `uuid` stays. That of a series doesn't count, because all its meetings could have the same.
 */
export const isSameMeeting = (order: OrderModel, latest: OrderModel) =>
  order.reserve_id === latest.reserve_id ||
  (Boolean(order.uuid) && order.uuid === latest.uuid && !latest.cycle_id);

/** Whether two entries of a list are the same meeting, or belong to the same series. */
const isSameEntry = (one: OrderModel, other: OrderModel) =>
  isSameMeeting(one, other) || (Boolean(one.cycle_id) && one.cycle_id === other.cycle_id);

/** Moves `order` to the date of another meeting of its series. The time of day stays. */
const onDayOf = ({ start_time = '' }: OrderModel, order: OrderModel): OrderModel => ({
  ...order,
  start_time: start_time.slice(0, 10) + (order.start_time ?? '').slice(10),
});

function applyTo(order: OrderModel, { before, after, isSeries }: OwnChange): OrderModel | undefined {
  if (!before) return order;
  const isThis = isSameMeeting(before, order);
  if (isSeries && before.cycle_id ? order.cycle_id !== before.cycle_id : !isThis) return order;
  // after the cancellation, the service may give the same id to the next meeting of the series, which stays listed
  if (!after) return isSeries || order.start_time === before.start_time ? undefined : order;
  if (isThis) return mergeChanges(before, after, order).order;
  return mergeChanges(onDayOf(order, before), onDayOf(order, after), order).order;
}

/** Counts the remaining meetings of a series without `left`, which the service may still include. */
function countWithout(left: OrderModel, order: OrderModel): OrderModel {
  if (!left.cycle_id || order.cycle_id !== left.cycle_id || !left.cycle_count) return order;
  const remaining = left.cycle_count - 1;
  return { ...order, cycle_count: Math.min(order.cycle_count ?? remaining, remaining) };
}

/**
 * Applies what was saved or cancelled on this device in the last 30 seconds to a list of the service, which may be
 * older. `cycle_id` is given for the list of the meetings of one series.
 */
export function withOwnChanges(orders: readonly OrderModel[], cycle_id?: string): OrderModel[] {
  return changes.values.reduce(
    (list, change) => {
      const { before, after, isSeries } = change;
      const hasLeftSeries = before && !isSeries && !after?.cycle_id;
      const changed = list.flatMap((order) => {
        const updated = applyTo(hasLeftSeries ? countWithout(before, order) : order, change);
        const isListed = !cycle_id || updated?.cycle_id === order.cycle_id;
        return updated && isListed ? updated : [];
      });
      // a meeting that was changed alone has left its series, and becomes a list entry of its own
      const isNew = !cycle_id && after && (!before || (before.cycle_id && !after.cycle_id));
      const isMissing = isNew && !changed.some((order) => isSameEntry(order, after));
      return isMissing ? [...changed, after] : changed;
    },
    [...orders],
  );
}
