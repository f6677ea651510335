import type { Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { launch } from '../support/browser';
import type { Figure } from './run';

const PEOPLE = 500;
const CAMERAS = 20;
/** Each small crowd changes something every 1.5 seconds. */
const CROWDS = 75;
const SLOWER = 6;

/** The times between the frames of the next seconds, in milliseconds, from the shortest to the longest. */
const frames = (page: Page, seconds: number) =>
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

function describe(name: string, times: number[]): Figure {
  const at = (part: number) => times[Math.floor((times.length - 1) * part)]!.toFixed(0);
  return { name, value: `${at(0.5)} ms a frame, ${at(0.95)} ms of 95 %, ${at(1)} ms the longest` };
}

/** How smooth the room stays with 500 people and 50 changes a second, on a processor six times slower. */
export async function bench(): Promise<Figure[]> {
  const { url, close } = await startService();
  const browser = await launch();
  const context = await browser.newContext({ viewport: { width: 1280, height: 720 }, locale: 'zh-CN' });
  const page = await context.newPage();
  const crowd = (people: number, cameras: number) =>
    fetch(`${url}/dev/crowd`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ confid: '10000001', people, cameras }),
    });
  await crowd(PEOPLE - CROWDS, CAMERAS);
  for (let count = 0; count < CROWDS; count++) await crowd(1, 0);

  await page.goto(`${url}/?as=1&device=tv`);
  await page.getByRole('button', { name: '加入会议' }).click();
  await page.getByPlaceholder('请输入会议号').fill('10000001');
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
  const join = page.locator('[data-page="/EnterMeeting"]').getByRole('button', { name: '加入会议' });
  const start = performance.now();
  await join.click();
  await page.getByRole('button', { name: '麦克风' }).waitFor();
  const opened = performance.now() - start;
  await page.getByRole('button', { name: '摄像头' }).click();

  const figures = [{ name: `until the room of ${PEOPLE} is open`, value: `${opened.toFixed(0)} ms` }];
  figures.push(describe('with a speaker on screen', await frames(page, 5)));
  await page.getByRole('button', { name: '工具栏' }).focus();
  const turning = frames(page, 8);
  for (let turn = 0; turn < 10; turn++) {
    await page.keyboard.press('ArrowRight');
    await page.waitForTimeout(700);
  }
  figures.push(describe('while pages are turned', await turning));
  await browser.close();
  await close();
  return figures;
}
