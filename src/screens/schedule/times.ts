import type { OrderModel } from '../../api/records/reservation';
import { clock } from '../../core/clock';
import { formatToNormal4, formatToNormal5, fromNormal, fromWire, isCurrentDay } from '../../core/dates';

/** When a planned meeting begins and ends, if the service tells. */
export function timesOf({ start_time, duration = 0 }: OrderModel) {
  const start = fromWire(start_time);
  return start && { start, end: new Date(start.getTime() + duration * 1000) };
}

/** 今天 09:05, 2026年01月05日 09:05 */
export const startText = (start: Date) =>
  `${isCurrentDay(start) ? '今天' : formatToNormal4(start)} ${formatToNormal5(start)}`;

/** A moment that the host application may have given as a text, else now. */
export const givenOrNow = (text?: string) => fromNormal(text) ?? new Date(clock.now());
