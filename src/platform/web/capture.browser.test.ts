import { expect, test } from 'vitest';
import { capture } from './capture';

test('the microphone is the one that was asked for, or any if that has gone', async () => {
  (await capture.microphone()).stop();
  const devices = await navigator.mediaDevices.enumerateDevices();
  const ids = devices.filter(({ kind }) => kind === 'audioinput').map(({ deviceId }) => deviceId);
  for (const [asked, taken] of [...ids.map((id) => [id, id]), ['gone', ids[0]]]) {
    const track = await capture.microphone(asked);
    expect(track.getSettings().deviceId).toBe(taken);
    track.stop();
  }
  expect(ids.length).toBeGreaterThan(1);
});
