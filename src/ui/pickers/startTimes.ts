import { daysInMonth } from '../../core/dates';

/** A scheduled meeting starts at least this long after now. */
const MIN_LEAD_MS = 30 * 60_000;

/** Returns year, month, day, hour and minute, for five wheels. */
export const partsOf = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes()] as const;

/** Returns the minute that is half an hour from now, without its seconds. */
export function earliestStart(now: number): Date {
  const limit = new Date(now + MIN_LEAD_MS);
  limit.setSeconds(0, 0);
  return limit;
}

/**
 * Returns the date that five wheels show after the wheel `part` was turned. `chosen` has what the user has last chosen on each
 * wheel. A day that the month doesn't have becomes its last day, and a date that is too early becomes the earliest one.
 *
 * The wheels to the right return to the user's choice as soon as it is possible. Example: in the evening, the user
 * chooses 8:00 and then tomorrow. After the first choice, the wheels show the earliest start, and then 8:00.
 */
export function turnWheel(shown: Date, chosen: readonly number[], part: number, now: number): Date {
  const before = partsOf(shown);
  const [year = 0, month = 1, day = 1, hour, minute] = chosen.map((value, at) =>
    at < part ? (before[at] as number) : value,
  );
  const date = new Date(year, month - 1, Math.min(day, daysInMonth(year, month)), hour, minute);
  return date < earliestStart(now) ? earliestStart(now) : date;
}

/** Whether a date is more than half an hour ahead. Seconds count, because the host app checks them as well. */
export const isAllowedStart = (date: Date, now: number) => date.getTime() > now + MIN_LEAD_MS;

/** Returns the first whole minute for which `isAllowedStart` is true. */
export const firstAllowedStart = (now: number) => new Date(earliestStart(now).getTime() + 60_000);

/** Returns a duration in minutes, at least 1. */
export const durationOf = (hour: number, minute: number) => Math.max(1, hour * 60 + minute);

/** Converts an hour of the day to the 12-hour clock. Midnight and noon are 12. */
export const toHour12 = (hour: number) => hour % 12 || 12;

export const toHour24 = (hour12: number, isPm: boolean) => (hour12 % 12) + (isPm ? 12 : 0);
