import type { Browser, CDPSession, Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { dev, Person } from '../../service/testing';
import { launch } from '../support/browser';
import { openModule } from '../support/inBrowser';
import type { Figure } from './run';

declare const tested: typeof import('../support/BareMember');

const NUMBER = '10000001';
const MEMBER_COUNT = 500;
const CAMERA_COUNT = 20;
/** Each of them changes something every 1.5 s. */
const ACTIVE_MEMBERS = 75;
const CPU_SLOWDOWN = 6;
/** The time that a user needs to type a meeting number. Meanwhile, the application preloads the room. */
const TYPING_MS = 2000;
/** Waits this long before Enter, because the application ignores keys on a control that has just appeared. */
const READING_MS = 1000;
const ROUNDS = 20;
const SHARE_COUNT = 200;
/** The file of the last page that a meeting preloads. */
export const LAST_PRELOADED = /\/ShareWhiteboardPage[^/]*\.js$/;

/** Opens the page for joining, and types the meeting number. */
export async function openJoinPage(browser: Browser, url: string, as: number): Promise<[Page, CDPSession]> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 720 }, locale: 'zh-CN' });
  const page = await context.newPage();
  await page.goto(`${url}/?as=${as}&device=tv`);
  await page.getByRole('button', { name: '加入会议' }).click();
  await page.getByPlaceholder('请输入会议号').fill(NUMBER);
  return [page, await context.newCDPSession(page)];
}

/** Presses 加入会议, and waits for the room. */
export async function joinMeeting(page: Page) {
  await page.locator('[data-page="/EnterMeeting"]').getByRole('button', { name: '加入会议' }).focus();
  await page.waitForTimeout(READING_MS);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '麦克风' }).waitFor();
}

const addCrowd = (url: string, people: number, cameras = 0) =>
  dev({ url }, 'crowd', { confid: NUMBER, people, cameras });

/** Returns the times between the frames of the next seconds, in ms, sorted. */
export const measureFrameTimes = (page: Page, seconds: number) =>
  page.evaluate(async (length) => {
    const times: number[] = [];
    const start = performance.now();
    for (let last = start; last - start < length; ) {
      const next = await new Promise(requestAnimationFrame);
      times.push(next - last);
      last = next;
    }
    return times.sort((one, other) => one - other);
  }, seconds * 1000);

export function frameTimeFigure(name: string, times: number[]): Figure {
  const percentile = (part: number) => times[Math.floor((times.length - 1) * part)]!.toFixed(0);
  return {
    name,
    value: `${percentile(0.5)} ms per frame, ${percentile(0.95)} ms for 95 %, ${percentile(1)} ms at most`,
  };
}

/** Returns the time from the press on 加入会议 until the room is painted, and the durations of long tasks, in ms. */
function watchOpening(page: Page): Promise<{ opened: number; tasks: number[] }> {
  return page.evaluate(async () => {
    const tasks: number[] = [];
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) tasks.push(Math.round(duration));
    }).observe({ type: 'longtask' });
    const { timeStamp } = await new Promise<Event>((pressed) => {
      addEventListener('click', pressed, { capture: true, once: true });
    });
    while (!document.querySelector('[data-page="/InMeeting"] nav > button'))
      await new Promise(requestAnimationFrame);
    const opened = (await new Promise<number>(requestAnimationFrame)) - timeStamp;
    await new Promise((settled) => setTimeout(settled, 2000));
    return { opened, tasks };
  });
}

/**
 * Measures frame times with 500 members, 50 changes per second and the user's camera on, on a CPU that is six times
 * slower.
 */
async function frameTimes(browser: Browser, url: string): Promise<Figure[]> {
  await addCrowd(url, MEMBER_COUNT - ACTIVE_MEMBERS, CAMERA_COUNT);
  for (let count = 0; count < ACTIVE_MEMBERS; count++) await addCrowd(url, 1);
  const [page, devTools] = await openJoinPage(browser, url, 1);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN });
  await page.waitForTimeout(TYPING_MS);
  const opening = watchOpening(page);
  await joinMeeting(page);
  const { opened, tasks } = await opening;
  await page.getByRole('button', { name: '摄像头' }).click();
  const speaker = await measureFrameTimes(page, 5);
  await page.getByRole('button', { name: '工具栏' }).focus();
  const turning = measureFrameTimes(page, 8);
  for (let turn = 0; turn < 10; turn++) {
    await page.keyboard.press('ArrowRight');
    await page.waitForTimeout(700);
  }
  return [
    { name: `opening a room with ${MEMBER_COUNT} members`, value: `${opened.toFixed(0)} ms` },
    { name: 'durations of tasks above 50 ms while it opens, in ms', value: tasks.join(', ') || 'none' },
    frameTimeFigure('speaker view', speaker),
    frameTimeFigure('turning pages of the gallery', await turning),
  ];
}

/** Returns the memory, DOM nodes and event listeners of a page after a garbage collection. */
async function memoryUse(devTools: CDPSession) {
  for (const _ of 'ab') await devTools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devTools.send('Performance.getMetrics');
  const [heap = 0, nodes, listeners] = ['JSHeapUsedSize', 'Nodes', 'JSEventListeners'].map(
    (name) => metrics.find((metric) => metric.name === name)?.value,
  );
  return `${(heap / 1e6).toFixed(1)} MB, ${nodes} nodes, ${listeners} listeners`;
}

/** Adds 50 members, and removes them. */
async function addAndRemove(url: string, host: Person) {
  await addCrowd(url, 50);
  const crowd = (await host.members()).filter(({ userid }) => !userid);
  await host.act('PUT kickout', { persistent: 0, mems: crowd.map(({ memid }) => ({ memid })) });
}

/** Starts and stops many shares. */
async function startAndStopShares(browser: Browser, host: Person) {
  const page = await openModule(browser, new URL('../support/BareMember.ts', import.meta.url));
  const given = { address: await host.mediaAddress(), count: SHARE_COUNT };
  await page.evaluate(async ({ address, count }) => {
    const member = new tested.BareMember('host');
    await member.join(address);
    const canvas = document.createElement('canvas');
    canvas.getContext('2d');
    for (let at = 0; at < count; at++) {
      const [track] = canvas.captureStream().getVideoTracks();
      const on = { share: true, fromDevice: 'MOBILE', mediaStatus: { share_type: 2, share_status: 1 } };
      const producerId = await member.publish(track!, on);
      await new Promise((done) => setTimeout(done, 50));
      const off = { mediaStatus: { share_type: 0, share_status: 0 } };
      await member.request('closeProducer', { producerId, appData: off });
    }
  }, given);
  await page.close();
}

/** Measures whether a long meeting uses more and more memory. */
async function memoryGrowth(browser: Browser, url: string): Promise<Figure[]> {
  const host = await Person.signIn({ url }, 1);
  await host.join(NUMBER);
  const [page, devTools] = await openJoinPage(browser, url, 2);
  await devTools.send('Performance.enable');
  const preloaded = page.waitForResponse(LAST_PRELOADED, { timeout: 120_000 });
  await joinMeeting(page);
  await addAndRemove(url, host);
  await preloaded;
  await page.waitForTimeout(1000);
  const figures = [{ name: 'memory at first', value: await memoryUse(devTools) }];
  for (let round = 0; round < ROUNDS; round++) await addAndRemove(url, host);
  await page.waitForTimeout(1000);
  figures.push({
    name: `after ${ROUNDS * 50} members have joined and left`,
    value: await memoryUse(devTools),
  });
  await startAndStopShares(browser, host);
  await page.waitForTimeout(1000);
  figures.push({ name: `after ${SHARE_COUNT} shares`, value: await memoryUse(devTools) });
  host.socket.close();
  return figures;
}

/** Measures frame times and memory of a meeting. */
export async function bench(): Promise<Figure[]> {
  const browser = await launch();
  const figures: Figure[] = [];
  for (const measure of [frameTimes, memoryGrowth]) {
    const { url, close } = await startService();
    figures.push(...(await measure(browser, url)));
    await close();
  }
  await browser.close();
  return figures;
}
