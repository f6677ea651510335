import type { Browser, CDPSession, Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { dev, Person } from '../../service/testing';
import { launch } from '../support/browser';
import { openModule } from '../support/inBrowser';
import type { Figure } from './run';

declare const tested: typeof import('../support/BareMember');

const NUMBER = '10000001';
const PEOPLE = 500;
const CAMERAS = 20;
/** Each small crowd changes something every 1.5 seconds. */
const CROWDS = 75;
const SLOWER = 6;
/** So long people take at least for a number, in milliseconds. */
const TYPING = 2000;
/** An Enter on what has only just come does nothing. */
const READING = 1000;
const ROUNDS = 20;
const SHARES = 200;
/** The file of the last page that a meeting loads ahead. */
export const LAST_AHEAD = /\/ShareWhiteboardPage[^/]*\.js$/;

/** Somebody who is about to press 加入会议, as its window and the tools of its developers. */
export async function atTheDoor(browser: Browser, url: string, as: number): Promise<[Page, CDPSession]> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 720 }, locale: 'zh-CN' });
  const page = await context.newPage();
  await page.goto(`${url}/?as=${as}&device=tv`);
  await page.getByRole('button', { name: '加入会议' }).click();
  await page.getByPlaceholder('请输入会议号').fill(NUMBER);
  return [page, await context.newCDPSession(page)];
}

export async function goIn(page: Page) {
  await page.locator('[data-page="/EnterMeeting"]').getByRole('button', { name: '加入会议' }).focus();
  await page.waitForTimeout(READING);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '麦克风' }).waitFor();
}

const addCrowd = (url: string, people: number, cameras = 0) =>
  dev({ url }, 'crowd', { confid: NUMBER, people, cameras });

/** The times between the frames of the next seconds, in milliseconds, from the shortest to the longest. */
export const frames = (page: Page, seconds: number) =>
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

export function describe(name: string, times: number[]): Figure {
  const at = (part: number) => times[Math.floor((times.length - 1) * part)]!.toFixed(0);
  return { name, value: `${at(0.5)} ms a frame, ${at(0.95)} ms for 95 % of them, ${at(1)} ms the longest` };
}

/** From the press on 加入会议 until the room is painted, in milliseconds, and the tasks that kept people waiting. */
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

/** With 500 people, 50 changes a second and the own camera on, on a processor six times slower. */
async function smoothness(browser: Browser, url: string): Promise<Figure[]> {
  await addCrowd(url, PEOPLE - CROWDS, CAMERAS);
  for (let count = 0; count < CROWDS; count++) await addCrowd(url, 1);
  const [page, devTools] = await atTheDoor(browser, url, 1);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
  await page.waitForTimeout(TYPING);
  const opening = watchOpening(page);
  await goIn(page);
  const { opened, tasks } = await opening;
  await page.getByRole('button', { name: '摄像头' }).click();
  const speaker = await frames(page, 5);
  await page.getByRole('button', { name: '工具栏' }).focus();
  const turning = frames(page, 8);
  for (let turn = 0; turn < 10; turn++) {
    await page.keyboard.press('ArrowRight');
    await page.waitForTimeout(700);
  }
  return [
    { name: `until the room of ${PEOPLE} is open`, value: `${opened.toFixed(0)} ms` },
    { name: 'tasks of more than 50 ms meanwhile', value: tasks.join(', ') || 'none' },
    describe('with a speaker on screen', speaker),
    describe('while pages are turned', await turning),
  ];
}

/** What a page holds after everything was collected that it let go of. */
async function held(devTools: CDPSession) {
  for (const _ of 'ab') await devTools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devTools.send('Performance.getMetrics');
  const [heap = 0, nodes, listeners] = ['JSHeapUsedSize', 'Nodes', 'JSEventListeners'].map(
    (name) => metrics.find((metric) => metric.name === name)?.value,
  );
  return `${(heap / 1e6).toFixed(1)} MB, ${nodes} nodes, ${listeners} listeners`;
}

/** Fifty people come, and the host sends them away. */
async function comeAndGo(url: string, host: Person) {
  await addCrowd(url, 50);
  const crowd = (await host.members()).filter(({ userid }) => !userid);
  await host.act('PUT kickout', { persistent: 0, mems: crowd.map(({ memid }) => ({ memid })) });
}

/** The host shares a drawing again and again. */
async function share(browser: Browser, host: Person) {
  const page = await openModule(browser, new URL('../support/BareMember.ts', import.meta.url));
  const given = { address: await host.mediaAddress(), count: SHARES };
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

/** What a long meeting leaves behind. */
async function steadiness(browser: Browser, url: string): Promise<Figure[]> {
  const host = await Person.signIn({ url }, 1);
  await host.join(NUMBER);
  const [page, devTools] = await atTheDoor(browser, url, 2);
  await devTools.send('Performance.enable');
  const loadedAhead = page.waitForResponse(LAST_AHEAD, { timeout: 120_000 });
  await goIn(page);
  await comeAndGo(url, host);
  await loadedAhead;
  await page.waitForTimeout(1000);
  const figures = [{ name: 'held at first', value: await held(devTools) }];
  for (let round = 0; round < ROUNDS; round++) await comeAndGo(url, host);
  await page.waitForTimeout(1000);
  figures.push({ name: `after ${ROUNDS * 50} people came and went`, value: await held(devTools) });
  await share(browser, host);
  await page.waitForTimeout(1000);
  figures.push({ name: `after ${SHARES} shares`, value: await held(devTools) });
  host.socket.close();
  return figures;
}

/** How smooth the room is, and stays. */
export async function bench(): Promise<Figure[]> {
  const browser = await launch();
  const figures: Figure[] = [];
  for (const measure of [smoothness, steadiness]) {
    const { url, close } = await startService();
    figures.push(...(await measure(browser, url)));
    await close();
  }
  await browser.close();
  return figures;
}
