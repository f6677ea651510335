import { tryRead } from '../../api/records/record';
import { OrderModel, RESERVATION_RUNNING } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { formatToNormal3, formatToNormal5, fromWire, isCurrentDay } from '../../core/dates';
import { readJson } from '../../core/json';
import { deleteBeJoinMeeting, getBeJoinMeeting } from '../../core/localLists';
import { formatMeetingNumber } from '../../core/meetingNumber';
import { timesOf } from '../schedule/times';

/** The scheduled meetings of one day, sorted by start time. */
export interface Day {
  date: Date;
  orders: OrderModel[];
}

const parseOrder = (json: string) => tryRead(OrderModel, readJson(json));

/** The meetings on the user's join-later list, which is stored on this device. */
const addedOrders = () => Object.values(getBeJoinMeeting()).flatMap((json) => parseOrder(json) ?? []);

/** Removes meetings of past days from the join-later list. */
export function removePastOrders() {
  const today = formatToNormal3(new Date(clock.now()));
  for (const [uuid, json] of Object.entries(getBeJoinMeeting())) {
    const start = fromWire(parseOrder(json)?.start_time);
    if (start && formatToNormal3(start) < today) deleteBeJoinMeeting(uuid);
  }
}

/** Groups the user's scheduled meetings and those of the join-later list by day, without duplicates. */
export function groupByDay(
  orders: readonly OrderModel[],
  added: readonly OrderModel[] = addedOrders(),
): Day[] {
  const known = new Set(orders.map(({ uuid }) => uuid));
  const all = [...added.filter(({ uuid }) => !known.has(uuid)), ...orders].flatMap((order) => {
    const start = fromWire(order.start_time);
    return start ? { order, start } : [];
  });
  const days = new Map<string, Day>();
  for (const { order, start } of all.sort((one, other) => one.start.getTime() - other.start.getTime())) {
    const key = formatToNormal3(start);
    const day = days.get(key) ?? { date: start, orders: [] };
    day.orders.push(order);
    days.set(key, day);
  }
  return [...days.values()];
}

/** Returns a function that returns the badge of a meeting. Only the next meeting of today is 待开始 (next). */
export function badgeFor({ date, orders }: Day): (order: OrderModel) => string | undefined {
  const next = isCurrentDay(date) ? orders.find(({ reserve_id }) => reserve_id) : undefined;
  return (order) => {
    if (order.status === RESERVATION_RUNNING) return '已开始';
    if (order === next) return '待开始';
    return order.reserve_id ? undefined : '待加入';
  };
}

/** Formats the time and the number, for example 09:00 - 09:30  1234-5678. */
export function timeAndNumber(order: OrderModel): string {
  const times = timesOf(order);
  const hours = times ? `${formatToNormal5(times.start)} - ${formatToNormal5(times.end)}` : '时间未知';
  return `${hours}  ${formatMeetingNumber(order.confid)}`;
}
