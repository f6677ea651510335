import { daysInMonth } from '../../core/dates';

/** Nothing is planned for earlier than so long from now. */
const LEAD = 30 * 60_000;

/** Year, month, day, hour and minute: what five wheels show. */
export const partsOf = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes()] as const;

/** The minute in which that time from now is over. */
export function earliest(now: number): Date {
  const limit = new Date(now + LEAD);
  limit.setSeconds(0, 0);
  return limit;
}

/** After one of the parts was turned: on the month's last day where it is shorter, and not before the earliest. */
export function turned(date: Date, part: number, value: number, now: number): Date {
  const parts: number[] = [...partsOf(date)];
  parts[part] = value;
  const [year = 0, month = 1, day = 1, hour, minute] = parts;
  const wanted = new Date(year, month - 1, Math.min(day, daysInMonth(year, month)), hour, minute);
  return wanted < earliest(now) ? earliest(now) : wanted;
}

/** Whether a date is later than that by the second, as the host application wants it. */
export const isLateEnough = (date: Date, now: number) => date.getTime() > now + LEAD;

/** The first whole minute of which that is true. */
export const firstLateEnough = (now: number) => new Date(earliest(now).getTime() + 60_000);

/** A duration in minutes of two wheels; there is none of no length. */
export const durationOf = (hour: number, minute: number) => Math.max(1, hour * 60 + minute);

/** What a clock with two halves shows: midnight and noon are its 12. */
export const hourOnFace = (hour: number) => hour % 12 || 12;

/** The hour of the day, from that clock. */
export const hourOfDay = (onFace: number, isPm: boolean) => (onFace % 12) + (isPm ? 12 : 0);
