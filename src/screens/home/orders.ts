import { readable } from '../../api/records/record';
import { OrderModel, RUNNING } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { formatToNormal3, formatToNormal5, fromWire, isCurrentDay } from '../../core/dates';
import { readJson } from '../../core/json';
import { deleteBeJoinMeeting, getBeJoinMeeting } from '../../core/localLists';
import { formatMeetingNumber } from '../../core/meetingNumber';
import { timesOf } from '../schedule/times';

/** The scheduled meetings of one day, in the order of their beginning. */
export interface Day {
  date: Date;
  orders: OrderModel[];
}

const keptOrder = (json: string) => readable(OrderModel, readJson(json));

/** The meetings that were kept on this device to be joined later. */
const keptOrders = () => Object.values(getBeJoinMeeting()).flatMap((json) => keptOrder(json) ?? []);

/** Nobody joins a kept meeting after its day. */
export function forgetPastOrders() {
  const today = formatToNormal3(new Date(clock.now()));
  for (const [uuid, json] of Object.entries(getBeJoinMeeting())) {
    const start = fromWire(keptOrder(json)?.start_time);
    if (start && formatToNormal3(start) < today) deleteBeJoinMeeting(uuid);
  }
}

/** The service's scheduled meetings and the kept ones, each once, by day. */
export function byDay(orders: readonly OrderModel[], kept: readonly OrderModel[] = keptOrders()): Day[] {
  const known = new Set(orders.map(({ uuid }) => uuid));
  const all = [...kept.filter(({ uuid }) => !known.has(uuid)), ...orders].flatMap((order) => {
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

/** Says how each meeting of a day stands; the next one scheduled for today is marked. */
export function badgesOf({ date, orders }: Day): (order: OrderModel) => string | undefined {
  const next = isCurrentDay(date) ? orders.find(({ reserve_id }) => reserve_id) : undefined;
  return (order) => {
    if (order.status === RUNNING) return '已开始';
    if (order === next) return '待开始';
    return order.reserve_id ? undefined : '待加入';
  };
}

/** 09:00 - 09:30  1234-5678 */
export function timeAndNumber(order: OrderModel): string {
  const times = timesOf(order);
  const hours = times ? `${formatToNormal5(times.start)} - ${formatToNormal5(times.end)}` : '时间未知';
  return `${hours}  ${formatMeetingNumber(order.confid)}`;
}
