import type { Page } from 'playwright-core';
import { startService } from '../../service/Service';
import { dev } from '../../service/testing';
import { launch } from '../support/browser';
import { top } from '../support/steps';
import { atTheDoor, describe, frames, goIn } from './room';
import type { Figure } from './run';

const PEOPLE = 5000;
const OPENINGS = 15;
/** Pixels with each turn of the wheel, which never rests. */
const TURN = 60;

/** How long it takes from a press until rows can be seen, in milliseconds. */
async function open(page: Page): Promise<number> {
  const button = page.getByRole('button', { name: '参会人' });
  while (!(await button.count())) await page.getByRole('button', { name: '工具栏' }).click();
  await page.waitForTimeout(1000); // presses that follow one another count as one
  return button.evaluate(async (pressed: HTMLElement) => {
    const start = performance.now();
    pressed.click();
    while (!document.querySelector('[data-page="/MeetingMember"] li button'))
      await new Promise(requestAnimationFrame);
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    return performance.now() - start;
  });
}

/** The list of a meeting of 5,000. */
export async function bench(): Promise<Figure[]> {
  const service = await startService();
  const browser = await launch();
  await dev(service, 'crowd', { confid: '10000001', people: PEOPLE });
  const [page] = await atTheDoor(browser, service.url, 1);
  await goIn(page);
  await page.waitForTimeout(2000);

  const times: number[] = [];
  for (let count = 0; count < OPENINGS; count++) {
    times.push(await open(page));
    await page.waitForTimeout(500);
    if (count < OPENINGS - 1) await top(page).getByRole('button', { name: '关闭' }).click();
    await page.waitForTimeout(500);
  }
  const [first = 0, ...later] = times;
  later.sort((one, other) => one - other);

  await page.mouse.move(1000, 500);
  const scrolling = frames(page, 5);
  const end = performance.now() + 5000;
  while (performance.now() < end) await page.mouse.wheel(0, TURN);
  const figures = [
    { name: `until the list of ${PEOPLE} is open for the first time`, value: `${first.toFixed(0)} ms` },
    { name: 'and later', value: `${later[Math.floor(later.length / 2)]?.toFixed(0)} ms` },
    describe('while it is scrolled', await scrolling),
  ];
  await browser.close();
  await service.close();
  return figures;
}
