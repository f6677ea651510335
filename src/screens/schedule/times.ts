import { formatToNormal4, formatToNormal5, isCurrentDay } from '../../core/dates';

/** 今天 09:05, 2026年01月05日 09:05 */
export const startText = (start: Date) =>
  `${isCurrentDay(start) ? '今天' : formatToNormal4(start)} ${formatToNormal5(start)}`;

/** 60分钟, 1小时30分钟 */
export const durationName = (minutes: number) =>
  minutes > 60 ? `${Math.floor(minutes / 60)}小时${minutes % 60}分钟` : `${minutes}分钟`;
