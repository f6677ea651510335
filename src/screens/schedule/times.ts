import type { OrderModel } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { formatToNormal4, formatToNormal5, fromNormal, fromWire, isCurrentDay } from '../../core/dates';

/** Returns the start and the end of a scheduled meeting, or `undefined` if its start is unknown. */
export function timesOf({ start_time, duration = 0 }: OrderModel) {
  const start = fromWire(start_time);
  return start && { start, end: new Date(start.getTime() + duration * 1000) };
}

/** Returns the start in milliseconds since 1970, or 0 if it is unknown. */
export const startOf = (order: OrderModel) => timesOf(order)?.start.getTime() ?? 0;

/** Formats a start time: 今天 09:05 or 2026年01月05日 09:05. */
export const startText = (start: Date) =>
  `${isCurrentDay(start) ? '今天' : formatToNormal4(start)} ${formatToNormal5(start)}`;

/** Parses a time that the host app may have passed. The default is the current time. */
export const givenOrNow = (text?: string) => fromNormal(text) ?? new Date(clock.now());
