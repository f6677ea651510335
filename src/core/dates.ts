import { clock } from './clock';

/** Example: 05 */
export const twoDigits = (n: number) => String(n).padStart(2, '0');
const parts = (d: Date) => ({
  year: String(d.getFullYear()).padStart(4, '0'),
  month: twoDigits(d.getMonth() + 1),
  day: twoDigits(d.getDate()),
  hour: twoDigits(d.getHours()),
  minute: twoDigits(d.getMinutes()),
  second: twoDigits(d.getSeconds()),
});

const format = (write: (p: ReturnType<typeof parts>) => string) => (d: Date) => write(parts(d));

/** Example: 2024-03-05 09:07:03 */
export const formatToNormal = format(
  (p) => `${p.year}-${p.month}-${p.day} ${p.hour}:${p.minute}:${p.second}`,
);
/** Example: 2024/03/05 09:07 */
export const formatToNormal2 = format((p) => `${p.year}/${p.month}/${p.day} ${p.hour}:${p.minute}`);
/** Example: 2024/03/05 */
export const formatToNormal3 = format((p) => `${p.year}/${p.month}/${p.day}`);
/** Example: 2024年03月05日 */
export const formatToNormal4 = format((p) => `${p.year}年${p.month}月${p.day}日`);
/** Example: 09:07 */
export const formatToNormal5 = format((p) => `${p.hour}:${p.minute}`);
/** Example: 09:07:03 */
export const formatToTime1 = format((p) => `${p.hour}:${p.minute}:${p.second}`);
/** Example: 20240305090703 */
export const formatToDigital = format((p) => p.year + p.month + p.day + p.hour + p.minute + p.second);
/** Example: 20240305 */
export const formatToDigitalyyyyMMdd = format((p) => p.year + p.month + p.day);
/** Example: 03月05日 */
export const formatyueri = format((p) => `${p.month}月${p.day}日`);
/** The first one is Monday. */
export const WEEKDAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];
export const getCurrentWeek = (d: Date) => WEEKDAYS[(d.getDay() + 6) % 7] as string;
/** Names one of the four or five occurrences of a weekday in a month, as in "the third Friday". */
export const ORDINALS = ['第一个', '第二个', '第三个', '第四个', '第五个', '最后一个'];

const isDay = (d: Date, now: number, offset: number) => {
  const day = new Date(now);
  day.setDate(day.getDate() + offset);
  return formatToDigitalyyyyMMdd(d) === formatToDigitalyyyyMMdd(day);
};
export const isCurrentDay = (d: Date, now = clock.now()) => isDay(d, now, 0);
export const isYesterday = (d: Date, now = clock.now()) => isDay(d, now, -1);
export const isTomorrow = (d: Date, now = clock.now()) => isDay(d, now, 1);

/** Examples: 今天, 昨天, 2024/03/05 */
export function nameOfDay(date: Date): string {
  if (isCurrentDay(date)) return '今天';
  return isYesterday(date) ? '昨天' : formatToNormal3(date);
}

/** January is month 1. */
export const daysInMonth = (year: number, month: number) => new Date(year, month, 0).getDate();

/** The service sends times in UTC+8, without a time zone: "2024-03-05 09:07:03". */
const SERVICE_TIME_OFFSET_MS = 8 * 3600_000;
const DATE_TIME = /^(\d{4})-(\d\d?)-(\d\d?)[T ](\d\d?):(\d\d?)(?::(\d\d?))?/;

/** Returns the arguments for `new Date` or `Date.UTC`. */
function parseDateTime(text: string | null | undefined) {
  const [, ...parts] = DATE_TIME.exec(text ?? '') ?? [];
  if (!parts.length) return undefined;
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts.map((part) =>
    Number(part ?? 0),
  );
  return [year, month - 1, day, hour, minute, second] as const;
}

/** Parses a time from the service. */
export function fromWire(text: string | null | undefined): Date | undefined {
  const numbers = parseDateTime(text);
  return numbers && new Date(Date.UTC(...numbers) - SERVICE_TIME_OFFSET_MS);
}

/** Parses the format of `formatToNormal`, which has the device's time zone. */
export function fromNormal(text: string | null | undefined): Date | undefined {
  const numbers = parseDateTime(text);
  return numbers && new Date(...numbers);
}

/** Formats a time for the service. */
export const toWire = (d: Date) =>
  new Date(d.getTime() + SERVICE_TIME_OFFSET_MS).toISOString().slice(0, 19).replace('T', ' ');

/** The device's time zone. It depends on the date because of daylight saving time. */
export function timeZoneOf(d: Date) {
  const minutes = -d.getTimezoneOffset();
  const ahead = Math.abs(minutes);
  const offset = `GMT${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(ahead / 60))}:${twoDigits(ahead % 60)}`;
  if (minutes * 60_000 === SERVICE_TIME_OFFSET_MS) return { offset, name: '北京' };
  const parts = new Intl.DateTimeFormat('zh-CN', { timeZoneName: 'long' }).formatToParts(d);
  return { offset, name: parts.find(({ type }) => type === 'timeZoneName')?.value ?? '' };
}

/** Example: GMT+08:00，北京 */
export function timeZoneText(d: Date): string {
  const { offset, name } = timeZoneOf(d);
  return `${offset}，${name}`;
}
