import type { ElementHandle, Page, Request } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useApp } from './support/app';
import { layoutFaults, WINDOW_SIZES } from './support/layoutFaults';
import { show, standing } from './support/openings';
import { walk } from './support/walk';

const app = useApp();
let page: Page;
beforeAll(async () => {
  page = await app.visit({ device: 'tv', query: { as: '1' } });
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

/** What the service is asked to change when a control is pressed that is no switch. */
async function changesBy(control: ElementHandle<HTMLElement>): Promise<string[]> {
  const changes: string[] = [];
  const note = (request: Request) => request.method() !== 'GET' && changes.push(request.url());
  page.on('request', note);
  await control.evaluate((one) => {
    if (!one.matches('[role=switch], [aria-pressed]')) one.click();
    return new Promise(requestAnimationFrame);
  });
  page.off('request', note);
  return changes;
}

test.each(standing)('a remote control finds its way on %s, and does no harm at once', async (name) => {
  const { opensOn } = await show(page, name);
  expect(await layoutFaults(page, WINDOW_SIZES.tv)).toEqual([]);
  const focused = page.locator(`[data-page="${name}"] :focus`);
  const first = (await focused.elementHandle()) as ElementHandle<HTMLElement>;
  expect(await page.evaluate(walk, opensOn)).toEqual([]);
  if (!opensOn) expect(await changesBy(first)).toEqual([]);
});
