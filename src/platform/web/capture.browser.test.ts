import { expect, test } from 'vitest';
import { capture } from './capture';

test('opens the requested microphone, or another one if that is gone', async () => {
  (await capture.microphone()).stop();
  const devices = await navigator.mediaDevices.enumerateDevices();
  const ids = devices.filter(({ kind }) => kind === 'audioinput').map(({ deviceId }) => deviceId);
  for (const [requested, opened] of [...ids.map((id) => [id, id]), ['gone', ids[0]]]) {
    const track = await capture.microphone(requested);
    expect(track.getSettings().deviceId).toBe(opened);
    track.stop();
  }
  expect(ids.length).toBeGreaterThan(1);
});
