import type { ElementHandle, Page, Request } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useApp } from './support/app';
import { findFocusFaults } from './support/findFocusFaults';
import { layoutFaults, WINDOW_SIZES } from './support/layoutFaults';
import { show, testablePages } from './support/openings';

const app = useApp();
let page: Page;
beforeAll(async () => {
  page = await app.visit({ device: 'tv', query: { as: '1' } });
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

/** Requests that the application sends by itself: a meeting reports the device, and the home page reads the profile. */
const BACKGROUND_REQUESTS = /\/report_device_info$|\/users\/\?fields=id$/;

/** Clicks a control that isn't a switch. Returns the URLs of the requests that change something. */
async function changesBy(control: ElementHandle<HTMLElement>): Promise<string[]> {
  const changes: string[] = [];
  const onRequest = (request: Request) =>
    request.method() !== 'GET' && !BACKGROUND_REQUESTS.test(request.url()) && changes.push(request.url());
  page.on('request', onRequest);
  await control.evaluate((one) => {
    if (!one.matches('[role=switch], [aria-pressed]')) one.click();
    return new Promise(requestAnimationFrame);
  });
  page.off('request', onRequest);
  return changes;
}

test.each(testablePages)(
  'on a TV, %s fits the screen, arrow keys reach every control, and the first Enter changes nothing',
  async (name) => {
    const { opensOn } = await show(page, name);
    expect(await layoutFaults(page, WINDOW_SIZES.tv)).toEqual([]);
    const focused = page.locator(`[data-page="${name}"] :focus`);
    const initial = (await focused.elementHandle()) as ElementHandle<HTMLElement>;
    expect(await page.evaluate(findFocusFaults, opensOn)).toEqual([]);
    if (!opensOn) expect(await changesBy(initial)).toEqual([]);
  },
);
