import { readdirSync, readFileSync } from 'node:fs';
import type { Browser, Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { Person } from '../../service/testing';
import { CloudRecord } from '../../src/api/records/meeting';
import { SubscribeType } from '../../src/media/protocol';
import type { BareMember } from '../support/BareMember';
import { launch } from '../support/browser';
import { openModule } from '../support/inBrowser';
import { join, onPage, press } from '../support/steps';
import { LAST_PRELOADED } from './room';
import type { Figure } from './run';

declare const tested: typeof import('../support/BareMember');
/** A global of the pages without the application: their member of the media room. */
declare const member: BareMember;

const NUMBER = '10000001';
const VIEWPORT = { width: 1280, height: 720 };
const MEASURE_MS = 30_000;
const SETTLE_MS = 4000;

/**
 * Returns the processor time of each thread of a browser so far, in ns. Needs Linux. The DevTools protocol has only a
 * value that counts in steps of 10 ms, which is too inexact for the short tasks of an idle page.
 */
async function threadTimes(browser: Browser): Promise<Map<string, number>> {
  const devTools = await browser.newBrowserCDPSession();
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  await devTools.detach();
  const times = new Map<string, number>();
  for (const { id } of processInfo) {
    for (const thread of readdirSync(`/proc/${id}/task`)) {
      try {
        const [time] = readFileSync(`/proc/${id}/task/${thread}/schedstat`, 'utf8').split(' ');
        times.set(thread, Number(time));
      } catch {
        // the thread has just ended
      }
    }
  }
  return times;
}

/** Returns the share of a core that a browser uses in the next seconds, in percent. */
async function processorUse(browser: Browser, ms: number): Promise<number> {
  const before = await threadTimes(browser);
  const start = performance.now();
  await new Promise((resolve) => setTimeout(resolve, ms));
  const after = await threadTimes(browser);
  const used = [...after].reduce((sum, [thread, time]) => sum + time - (before.get(thread) ?? 0), 0);
  return used / 1e4 / (performance.now() - start);
}

/** Opens a page that joins the media room without the application. */
async function openBare(browser: Browser, person: Person): Promise<Page> {
  const context = await browser.newContext({ viewport: VIEWPORT });
  const page = await openModule(context, new URL('../support/BareMember.ts', import.meta.url));
  await page.evaluate(
    async (address) => {
      const member = new tested.BareMember('bare');
      await member.join(address);
      Object.assign(window, { member });
    },
    await person.mediaAddress(),
  );
  return page;
}

async function openRoom(browser: Browser, url: string): Promise<Page> {
  const context = await browser.newContext({ viewport: VIEWPORT, locale: 'zh-CN' });
  const page = await context.newPage();
  await page.goto(`${url}/?as=2&device=tv&hurry`);
  await onPage(page, '/bottomTabbar');
  const preloaded = page.waitForResponse(LAST_PRELOADED, { timeout: 120_000 });
  await join(page);
  await onPage(page, '/InMeeting');
  await preloaded;
  return page;
}

/** Functions that run in the publisher's page. */
const publish = {
  async microphone() {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    const appData = { source: 'mic', mediaStatus: { audio_type: 1, audio_status: 1 } };
    await member.publish(stream.getTracks()[0]!, appData);
  },
  async camera() {
    const stream = await navigator.mediaDevices.getUserMedia({ video: { width: 960, height: 540 } });
    const appData = { source: 'webcam', mediaStatus: { video_type: 1, video_status: 1 } };
    await member.publish(stream.getTracks()[0]!, appData, 'L3T3_KEY');
  },
  /** A slide on which a mark moves ten times per second. */
  async slide() {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
    const context = canvas.getContext('2d')!;
    context.font = '40px sans-serif';
    let drawn = 0;
    setInterval(() => {
      context.fillStyle = 'white';
      context.fillRect(0, 0, 1280, 720);
      context.fillStyle = 'black';
      for (let y = 50; y < 700; y += 50) context.fillText('A slide with many lines of text', 50, y);
      context.fillRect(drawn++ % 1200, 600, 20, 20);
    }, 100);
    const appData = { share: true, fromDevice: 'MOBILE', mediaStatus: { share_type: 2, share_status: 1 } };
    await member.publish(canvas.captureStream().getTracks()[0]!, appData);
  },
};

/** Plays a stream of another member, with video in the size of the page. */
function play(page: Page, peerId: string, subscribeType?: SubscribeType) {
  return page.evaluate(
    async ({ peerId, subscribeType }) => {
      const kind = subscribeType ? 'video' : 'audio';
      const subscription = { subscribeType, memlist: [peerId], spatialLayer: 2 };
      if (subscribeType) await member.request('subscribeProduce', subscription);
      const { track } = await member.consumer(peerId, kind);
      const element = document.createElement(kind);
      element.srcObject = new MediaStream([track]);
      element.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; background: black';
      document.body.append(element);
      await element.play();
    },
    { peerId, subscribeType },
  );
}

/** Compares the processor time of a running meeting with that of a page that only plays the same streams. */
export async function bench(): Promise<Figure[]> {
  const service = await startService();
  const browsers = await Promise.all([
    launch(),
    launch('--autoplay-policy=no-user-gesture-required'),
    launch('--use-fake-device-for-media-stream=fps=30'),
  ]);
  const [roomBrowser, bareBrowser, publisherBrowser] = browsers;
  const [host, publisher, viewer] = await Person.signInAll(service, 1, 3, 4);
  for (const person of [host, publisher, viewer]) await person.join(NUMBER);
  const source = await openBare(publisherBrowser, publisher);
  const bare = await openBare(bareBrowser, viewer);
  const room = await openRoom(roomBrowser, service.url);

  // every meeting shows a clock, and the frame that it needs each second counts on an idle machine
  await bare.evaluate(() => {
    const clock = document.createElement('time');
    clock.style.cssText = 'position: fixed; z-index: 1; top: 50px; left: 50%; color: white';
    document.body.style.background = 'black';
    document.body.append(clock);
    setInterval(() => {
      clock.textContent = new Date().toLocaleTimeString();
    }, 1000);
  });

  /** Measures both pages at the same time, because other programs on the machine affect both. */
  const compare = async (name: string): Promise<Figure> => {
    await room.waitForTimeout(SETTLE_MS);
    const [roomUse, bareUse] = await Promise.all([
      processorUse(roomBrowser, MEASURE_MS),
      processorUse(bareBrowser, MEASURE_MS),
    ]);
    const ratio = (roomUse / bareUse).toFixed(2);
    const use = `${roomUse.toFixed(1)} % of a core instead of ${bareUse.toFixed(1)} %`;
    return { name, value: `${ratio} times the bare page (${use})` };
  };

  const { memid } = publisher;
  await source.evaluate(publish.microphone);
  await play(bare, memid);
  const figures = [await compare('an idle room')];
  await host.act('POST cloud-recording', { action: CloudRecord.start });
  await press(room, '继续参会');
  figures.push(await compare('a recorded room'));
  await source.evaluate(publish.camera);
  await play(bare, memid, SubscribeType.camera);
  figures.push(await compare('the speaker'));
  await bare.evaluate((memid) => {
    document.querySelector('video')?.remove();
    return member.request('unsubscribeProduce', { subscribeType: 1, memlist: [memid] });
  }, memid);
  await source.evaluate(publish.slide);
  await bare.waitForFunction(() => member.consumers.every(({ kind }) => kind === 'audio'));
  await play(bare, memid, SubscribeType.share);
  figures.push(await compare('a watched share'));

  await Promise.all(browsers.map((browser) => browser.close()));
  await service.close();
  return figures;
}
