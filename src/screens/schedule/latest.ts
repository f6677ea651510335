import type { OrderModel } from '../../api/records/reservation';
import type { PagedList } from '../../core/PagedList';
import { failed, ok, type Result } from '../../core/result';
import { addOwnChange, isSameMeeting, type OwnChange } from './ownChanges';
import { meetingsOfSeries, nextOfSeries, plannedMeetings } from './planned';

/** Returns the series with the data of its next meeting. Keeps the recurrence rule if the service leaves it out. */
export function updatedSeries(opened: OrderModel = {}, next: OrderModel = {}): OrderModel {
  const { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count } = opened;
  const rule = { cycle_id, cycle_type, cycle_info, cycle_end, cycle_count };
  return { ...opened, ...next, ...(!next.cycle_type && rule) };
}

type LoadResult = Result<OrderModel, { msg: string }>;

/** The error if a meeting is neither in the list of scheduled meetings nor in its series. */
export const NOT_FOUND = { msg: '会议已取消或已结束' };

/** Loads the pages of a list until `find` returns a meeting. */
async function loadUntilFound(
  list: Pick<PagedList<OrderModel>, 'rows' | 'hasMore' | 'failure' | 'nextPage'>,
  find: () => OrderModel | undefined,
): Promise<LoadResult> {
  while (list.hasMore.value) {
    await list.nextPage();
    const found = find();
    if (found) return ok(found);
    if (list.failure.value) return failed(list.failure.value);
  }
  return failed(NOT_FOUND);
}

function findPlanned(isWanted: (order: OrderModel) => boolean) {
  const planned = plannedMeetings();
  return loadUntilFound(planned, () => planned.rows.value.find(isWanted));
}

/** The service may store the start time without seconds. */
const minuteOf = (time = '') => time.slice(0, '2027-01-05 09:00'.length);

/** Looks for a new meeting whose request got no response. Fails with `NOT_FOUND` if the service hasn't created it. */
export const loadCreated = ({ theme, start_time }: OrderModel) =>
  findPlanned(
    (other) => other.theme?.trim() === theme?.trim() && minuteOf(other.start_time) === minuteOf(start_time),
  );

/** Loads the current version of a scheduled meeting or of its whole series, which another device may have changed. */
export async function loadLatest(order: OrderModel, isSeries: boolean): Promise<LoadResult> {
  const { reserve_id, cycle_id } = order;
  const findThis = () => findPlanned((other) => isSameMeeting(order, other));
  if (!cycle_id) return findThis();
  if (isSeries) {
    const next = await findPlanned((other) => other.cycle_id === cycle_id);
    if (next.ok || next.error !== NOT_FOUND) return next;
  }
  const series = meetingsOfSeries(cycle_id);
  const found = await loadUntilFound(series, () =>
    isSeries ? nextOfSeries(series) : series.rows.value.find((other) => other.reserve_id === reserve_id),
  );
  if (found.ok) return ok(updatedSeries(order, found.value));
  // a meeting that was changed alone has left its series
  return found.error === NOT_FOUND && !isSeries ? findThis() : found;
}

/**
 * Shows in all lists what this device has saved or cancelled. If that was one meeting of a series, the following one
 * represents the series on the home page, although the service may list it later.
 */
export async function showOwnChange(change: OwnChange) {
  addOwnChange(change);
  const { before, isSeries } = change;
  if (!before?.cycle_id || isSeries) return;
  const next = await loadLatest(before, true);
  if (next.ok) addOwnChange({ after: next.value });
}
