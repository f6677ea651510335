import { expect, test } from 'vitest';
import {
  attendanceLength,
  convertToShortTime,
  countDownInSheet,
  countDownOnBadge,
  countDownWithUnits,
  discussionTime,
  durationName,
  durationTransform,
} from './durations';

test.each<[(length: number) => string, string[]]>([
  [durationTransform, ['00:00', '00:59', '59:59', '1:02:05', '10:00:00']],
  [attendanceLength, ['00:00:00', '00:00:59', '00:59:59', '01:02:05', '10:00:00']],
  [countDownInSheet, ['00:00', '00:59', '59:59', '62:05', '600:00']],
  [countDownOnBadge, ['0:00', '0:59', '59:59', '62:05', '600:00']],
  [countDownWithUnits, ['0秒', '59秒', '59分59秒', '62分5秒', '600分0秒']],
  [convertToShortTime, ['', '59秒', '59分59秒', '1小时2分5秒', '10小时']],
  [discussionTime, ['00分00秒', '00分59秒', '59分59秒', '01小时02分05秒', '10小时00分00秒']],
])('%o rounds down to seconds, and formats negative durations as 0', (format, texts) => {
  expect([-5, 59.9, 3599, 3725, 36_000].map(format)).toEqual(texts);
});

test('formats durations of more than 60 minutes with hours', () => {
  expect([30, 60, 61, 120].map(durationName)).toEqual(['30分钟', '60分钟', '1小时1分钟', '2小时0分钟']);
});
