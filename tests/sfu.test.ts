import { expect, test } from 'vitest';
import { useApp } from './support/app';
import { isOn, press } from './support/steps';

const app = useApp();

test('a second press switches a device off while the SFU still handles the first', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  await app.dev('sfu', { method: 'produce', delay: 2000, times: 2 });
  const waiting = zhang.locator('[aria-label="摄像头"][aria-busy=true]');
  await press(zhang, '摄像头');
  await waiting.waitFor();
  await press(zhang, '摄像头');
  await waiting.waitFor({ state: 'detached' });

  await press(zhang, '共享');
  await press(zhang, /屏幕/);
  await zhang.locator('[aria-label="共享"][aria-busy=true]').waitFor();
  await press(zhang, '共享');
  await press(zhang, '停止');
  /** When the microphone is on, the SFU has responded to both earlier requests. */
  await press(zhang, '麦克风');
  await expect.poll(() => isOn(zhang, '麦克风')).toBe(true);
  expect([await isOn(zhang, '摄像头'), await isOn(zhang, '共享')]).toEqual([false, false]);
  await expect.poll(() => li.locator('video').count()).toBe(0);
});

test('members rejoin with their devices on after the SFU has restarted', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  let audioConsumers = 0;
  zhang.on('websocket', (socket) =>
    socket.on('framereceived', ({ payload }) => {
      if (/newConsumer.*"kind":"audio"/.test(String(payload))) audioConsumers++;
    }),
  );
  await press(zhang, '摄像头');
  await expect.poll(() => isOn(zhang, '摄像头')).toBe(true);
  const picture = li.locator('video').first();
  const before = await picture.elementHandle();
  await app.dev('sfu', { restart: true });
  await before?.waitForElementState('hidden');
  await picture.waitFor();
  await li.waitForFunction(
    () => document.querySelector('video')!.getVideoPlaybackQuality().totalVideoFrames > 3,
  );
  expect(await isOn(zhang, '摄像头')).toBe(true);

  await press(li, '麦克风');
  await expect.poll(() => isOn(li, '麦克风')).toBe(true);
  await expect.poll(() => audioConsumers).toBeGreaterThan(0);
});
