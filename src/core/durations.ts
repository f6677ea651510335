import { twoDigits } from './dates';

/**
 * Splits a duration in seconds for the functions below. Negative ones count as 0, because the device's clock may be
 * slow.
 */
function partsOf(length: number) {
  const all = Math.max(0, Math.floor(length));
  const allMinutes = Math.floor(all / 60);
  return { hours: Math.floor(allMinutes / 60), allMinutes, minutes: allMinutes % 60, seconds: all % 60 };
}

/** Examples: 09:59, 1:00:00 */
export function durationTransform(length: number): string {
  const { hours, minutes, seconds } = partsOf(length);
  const minutesAndSeconds = `${twoDigits(minutes)}:${twoDigits(seconds)}`;
  return hours ? `${hours}:${minutesAndSeconds}` : minutesAndSeconds;
}

/** Examples: 00:09:59, 01:00:00 */
export function attendanceLength(length: number): string {
  const { hours, minutes, seconds } = partsOf(length);
  return [hours, minutes, seconds].map(twoDigits).join(':');
}

/** Examples: 09:59, 60:00 */
export function countDownInSheet(length: number): string {
  const { allMinutes, seconds } = partsOf(length);
  return `${twoDigits(allMinutes)}:${twoDigits(seconds)}`;
}

/** Examples: 9:59, 60:00 */
export function countDownOnBadge(length: number): string {
  const { allMinutes, seconds } = partsOf(length);
  return `${allMinutes}:${twoDigits(seconds)}`;
}

/** Examples: 45秒, 1分0秒 */
export function countDownWithUnits(length: number): string {
  const { allMinutes, seconds } = partsOf(length);
  return allMinutes ? `${allMinutes}分${seconds}秒` : `${seconds}秒`;
}

/** Examples: 1小时2分5秒, 2小时 */
export function convertToShortTime(length: number): string {
  const { hours, minutes, seconds } = partsOf(length);
  return Object.entries({ 小时: hours, 分: minutes, 秒: seconds })
    .map(([unit, count]) => (count ? `${count}${unit}` : ''))
    .join('');
}

/** Examples: 00分59秒, 01小时00分00秒 */
export function discussionTime(length: number): string {
  const { hours, minutes, seconds } = partsOf(length);
  const minutesAndSeconds = `${twoDigits(minutes)}分${twoDigits(seconds)}秒`;
  return hours ? `${twoDigits(hours)}小时${minutesAndSeconds}` : minutesAndSeconds;
}

/** Formats a duration in minutes. Examples: 60分钟, 1小时1分钟, 2小时0分钟 */
export const durationName = (minutes: number) =>
  minutes > 60 ? `${Math.floor(minutes / 60)}小时${minutes % 60}分钟` : `${minutes}分钟`;
