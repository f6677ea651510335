import type { Browser, Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { launch } from '../support/browser';
import { join, onPage, press } from '../support/steps';
import { frameTimeFigure, measureFrameTimes } from './room';
import type { Figure } from './run';

const DRAWING_COUNT = 2000;
const LINE_COUNT = 15;

async function enter(browser: Browser, url: string, as: number) {
  const context = await browser.newContext({ viewport: { width: 1280, height: 720 }, locale: 'zh-CN' });
  const page = await context.newPage();
  await page.goto(`${url}/?as=${as}&device=tv&hurry`);
  await onPage(page, '/bottomTabbar');
  await join(page);
  await onPage(page, '/InMeeting');
  return page;
}

async function shareBoard(page: Page) {
  await press(page, '共享');
  await press(page, '白板');
  await press(page, '创建');
  await page.locator('iframe[aria-busy=false]').waitFor();
}

/** Draws many short lines on the whiteboard, none of them in red. */
const addManyDrawings = (page: Page) =>
  page.frames()[1]!.evaluate((count) => {
    const { changeObject } = (window as never as { mvWhiteBoard: { changeObject(text: string): void } })
      .mvWhiteBoard;
    for (let id = 0; id < count; id++) {
      const [x, y] = [(id % 50) / 60, Math.floor(id / 50) / 50];
      const points = Array.from({ length: 60 }, (_, at) => [x + at / 3000, y + Math.sin(at / 5) / 100]);
      const drawing = {
        id: `${id}`,
        tool: 'pencil',
        colour: `hsl(${60 + (id % 240)},80%,50%)`,
        width: 0.003,
        points,
      };
      changeObject(JSON.stringify({ operation: 'added', memid: 'somebody', object: drawing }));
    }
  }, DRAWING_COUNT);

/** Draws a red line at the right edge, where the board is empty. Returns the time at which it was finished. */
async function drawLine(page: Page, x: number) {
  await page.mouse.move(x, 200);
  await page.mouse.down();
  await page.mouse.move(x, 600, { steps: 30 });
  const finished = Date.now();
  await page.mouse.up();
  return finished;
}

/** Returns the time at which the share shows red at this horizontal position, from 0 to 1. */
const whenVisible = (page: Page, x: number) =>
  page.evaluate(async (x) => {
    const video = document.querySelector('video')!;
    const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
    for (;;) {
      context.drawImage(video, x * video.videoWidth - 2, video.videoHeight * 0.8, 4, 4, 0, 0, 4, 4);
      const { data } = context.getImageData(0, 0, 4, 4);
      if (data.some((value, at) => at % 4 === 0 && value > data[at + 1]! + 50)) return Date.now();
      await new Promise((next) => video.requestVideoFrameCallback(next));
    }
  }, x);

/** Measures how soon viewers see a new line, and the frame times of the member who shares the whiteboard. */
export async function bench(): Promise<Figure[]> {
  const { url, close } = await startService();
  const browser = await launch();
  const [sharer, viewer] = [await enter(browser, url, 1), await enter(browser, url, 2)];
  await shareBoard(sharer);
  await viewer.waitForFunction(() => document.querySelector('video')?.videoWidth);
  await addManyDrawings(sharer);
  await sharer.waitForTimeout(2000);
  const drawing = measureFrameTimes(sharer, 8);
  const times: number[] = [];
  for (let line = 0; line < LINE_COUNT; line++) {
    const x = 1270 - line * 10;
    const visible = whenVisible(viewer, x / 1280);
    const finished = await drawLine(sharer, x);
    times.push((await visible) - finished);
  }
  times.sort((one, other) => one - other);
  const figures = [
    frameTimeFigure(`drawing on a whiteboard with ${DRAWING_COUNT} lines`, await drawing),
    {
      name: 'until a viewer sees a finished line',
      value: `${times[LINE_COUNT >> 1]} ms, ${times[LINE_COUNT - 1]} ms at most`,
    },
  ];
  await browser.close();
  await close();
  return figures;
}
