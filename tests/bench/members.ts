import type { Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { dev } from '../../service/testing';
import { launch } from '../support/browser';
import { top } from '../support/steps';
import { frameTimeFigure, joinMeeting, measureFrameTimes, openJoinPage } from './room';
import type { Figure } from './run';

const MEMBER_COUNT = 5000;
const TIMES_OPENED = 15;
/** Pixels per event of the mouse wheel. */
const WHEEL_STEP = 60;

/** Opens the member list. Returns the time from the press until the first rows are painted, in ms. */
async function open(page: Page): Promise<number> {
  const button = page.getByRole('button', { name: '参会人' });
  while (!(await button.count())) await page.getByRole('button', { name: '工具栏' }).click();
  await page.waitForTimeout(1000); // the room ignores a second press that follows too soon
  return button.evaluate(async (pressed: HTMLElement) => {
    const start = performance.now();
    pressed.click();
    while (!document.querySelector('[data-page="/MeetingMember"] li button'))
      await new Promise(requestAnimationFrame);
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    return performance.now() - start;
  });
}

/** Measures the member list in a meeting of 5,000 members. */
export async function bench(): Promise<Figure[]> {
  const service = await startService();
  const browser = await launch();
  await dev(service, 'crowd', { confid: '10000001', people: MEMBER_COUNT });
  const [page] = await openJoinPage(browser, service.url, 1);
  await joinMeeting(page);
  await page.waitForTimeout(2000);

  const times: number[] = [];
  for (let count = 0; count < TIMES_OPENED; count++) {
    times.push(await open(page));
    await page.waitForTimeout(500);
    if (count < TIMES_OPENED - 1) await top(page).getByRole('button', { name: '关闭' }).click();
    await page.waitForTimeout(500);
  }
  const [first = 0, ...later] = times;
  later.sort((one, other) => one - other);

  await page.mouse.move(1000, 500);
  const scrolling = measureFrameTimes(page, 5);
  const end = performance.now() + 5000;
  while (performance.now() < end) await page.mouse.wheel(0, WHEEL_STEP);
  const figures = [
    {
      name: `opening the list of ${MEMBER_COUNT} members for the first time`,
      value: `${first.toFixed(0)} ms`,
    },
    { name: 'opening it again', value: `${later[Math.floor(later.length / 2)]?.toFixed(0)} ms` },
    frameTimeFigure('scrolling', await scrolling),
  ];
  await browser.close();
  await service.close();
  return figures;
}
