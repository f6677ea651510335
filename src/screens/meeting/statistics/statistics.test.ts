import { afterEach, beforeEach, expect, test } from 'vitest';
import { CpuUsage } from '../../../api/records/qos';
import { clock } from '../../../core/clock';
import { TestTime } from '../../../core/TestTime';
import type { Stream } from '../../../meeting/Quality';
import { unmeasured } from '../../../meeting/rules/quality';
import { MeetingStatisticsViewModel } from './MeetingStatisticsViewModel';
import { formatBytesForAndroid } from './sizes';

let time: TestTime;
beforeEach(() => {
  time = new TestTime();
});
afterEach(() => clock.use());

test('measures only the selected tab, and stops when the page closes', async () => {
  const measured: string[] = [];
  const quality = {
    measure: async (stream: Stream) => {
      measured.push(stream);
      return { ...unmeasured, bitrate: `${measured.length} Kbps` };
    },
    measureCpu: async () => {
      measured.push('cpu');
      return CpuUsage.read({ meeting_avg_usage: '12.50 %' });
    },
  };
  const abortController = new AbortController();
  const model = new MeetingStatisticsViewModel(quality, abortController.signal);
  await time.advance(12_000);
  expect(measured.splice(0)).toEqual(['cpu', 'cpu']);
  model.changeSwitchIndex(2);
  await time.advance(3000);
  expect(measured).toEqual(['video_input', 'video_output', 'video_input', 'video_output']);
  expect(model.figures('video_output').bitrate).toBe('4 Kbps');
  expect(model.figures('audio_input').bitrate).toBe('-');
  abortController.abort();
  await time.advance(30_000);
  expect(measured.length).toBe(4);
});

test.each([
  [-5, '0 KB'],
  [0, '0 KB'],
  [850, '850 KB'],
  [1000, '1 MB'],
  [2500, '3 MB'],
  [524_288, '524 MB'],
  [999_999, '1000 MB'],
  [1_000_000, '1 GB'],
])('formats %d KB as %s', (kilobytes, text) => expect(formatBytesForAndroid(kilobytes)).toBe(text));
