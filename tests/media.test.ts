import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startSfu } from '../service/sfu/startSfu';
import { launch } from './support/browser';
import { openModule } from './support/inBrowser';

declare const tested: typeof import('./support/mediaPage');

let service: Awaited<ReturnType<typeof startSfu>>;
let browser: Browser;
beforeAll(async () => {
  [service, browser] = await Promise.all([startSfu(), launch()]);
});
afterAll(async () => {
  await browser.close();
  await service.close();
});

test('signals that the browser blocks audio, and plays it after the next click', async () => {
  const module = new URL('./support/mediaPage.ts', import.meta.url);
  const speaker = await openModule(browser, module);
  await speaker.evaluate((url) => tested.publish(url, 'audio'), service.address('room', 'publisher'));
  const listener = await openModule(
    browser,
    module,
    `const { play } = Audio.prototype;
     Audio.prototype.play = async function () { await play.call(this); console.log('playing'); };
     tested.isAudioBlocked.subscribe((blocked) => blocked && console.log('blocked'));
     tested.join('${service.address('room', 'listener')}');`,
  );
  const prints = (text: string) => listener.waitForEvent('console', (message) => message.text() === text);
  await prints('blocked');
  await Promise.all([prints('playing'), listener.mouse.click(10, 10)]);
});

test('leaves the media room when the window is closed', async () => {
  const opener = await openModule(browser, new URL('./support/mediaPage.ts', import.meta.url));
  const opened = opener.waitForEvent('popup');
  await opener.evaluate(() => void open(location.href));
  const page = await opened;
  await page.waitForFunction(() => 'tested' in window);
  await page.evaluate((url) => tested.join(url), service.address('room', 'guest'));
  await page.evaluate(() => void setTimeout(close));
  await expect.poll(() => service.reported).toContainEqual({ event: 'left', peerId: 'guest', status: 2 });
});

test('joins with devices off if the user does not allow them', async () => {
  const page = await openModule(
    browser,
    new URL('./support/mediaPage.ts', import.meta.url),
    `navigator.mediaDevices.getUserMedia = async () => { throw new DOMException('', 'NotAllowedError'); };`,
  );
  await page.evaluate((url) => tested.join(url, true), service.address('room', 'refused'));
  const status = { audio_type: 1, audio_status: 2, video_type: 1, video_status: 2 };
  expect(service.reported).toContainEqual({ event: 'mediaStatus', peerId: 'refused', status });
});

test('joins with devices on only if the user has allowed them before', async () => {
  const never = `navigator.mediaDevices.getUserMedia = () => new Promise(() => {});`;
  for (const [name, allowed, expected] of [
    ['known', ['camera', 'microphone'], 1],
    ['new', [], 2],
  ] as const) {
    const context = await browser.newContext({ permissions: [...allowed] });
    const page = await openModule(context, new URL('./support/mediaPage.ts', import.meta.url), never);
    // on a busy machine, the browser's answer could arrive after the join request
    await page.evaluate(async () => {
      const query = (name: string) => navigator.permissions.query({ name: name as PermissionName });
      const answers = { camera: await query('camera'), microphone: await query('microphone') };
      navigator.permissions.query = async ({ name }) => answers[name as keyof typeof answers];
    });
    await page.evaluate((url) => tested.join(url, true), service.address('room', name));
    const status = { audio_type: 1, audio_status: expected, video_type: 1, video_status: expected };
    expect(service.reported).toContainEqual({ event: 'mediaStatus', peerId: name, status });
  }
});
