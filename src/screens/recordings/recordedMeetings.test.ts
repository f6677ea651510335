import { expect, test } from 'vitest';
import { fromWire } from '../../core/dates';
import { playable, storageTime } from './recordedMeetings';

test.each([
  ['2024-03-05 00:10:00', '2024/03/05 上午 00:10'],
  ['2024-03-05 09:30:00', '2024/03/05 上午 09:30'],
  ['2024-03-05T12:15:00', '2024/03/05 下午 12:15'],
  ['2024-03-05 13:07:00', '2024/03/05 下午 1:07'],
  ['', '未知'],
])('shows the start "%s" as %s', (starttime, text) => {
  expect(storageTime(fromWire(starttime))).toBe(text);
});

test('finds the recordings by file extension, and lists audio first', () => {
  const files = playable(['/a/rec2.3gpp', '/a/REC1.MP3', '/a/mp4', '/a/notes.txt', '', '/a/rec.wav']);
  expect(files.map(({ kind, name, path }) => `${kind} ${name} ${path}`)).toEqual([
    'audio 音频 /a/REC1.MP3',
    'audio 音频 /a/rec.wav',
    'video 视频 /a/rec2.3gpp',
  ]);
});
