import type { Browser, BrowserContext, CDPSession } from 'playwright-core';
import { startService } from '../../service/Service';
import { launch } from '../support/browser';
import type { Figure } from './run';

const CPU_SLOWDOWN = 6;
/** 1 Mbit/s, with a latency of 300 ms. */
const SLOW_NETWORK = { offline: false, latency: 300, downloadThroughput: 125_000, uploadThroughput: 125_000 };
const STARTS = 9;

/**
 * Opens the application several times, each time in a new browser context that `slow` has slowed down. `seen` runs in
 * the page, and returns the time to measure once it is known.
 */
async function measure(
  name: string,
  url: string,
  open: () => Promise<BrowserContext>,
  slow: (devTools: CDPSession) => Promise<unknown>,
  seen: () => number | undefined,
): Promise<Figure> {
  const times: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    const context = await open();
    const page = await context.newPage();
    await slow(await context.newCDPSession(page));
    await page.goto(url);
    times.push((await (await page.waitForFunction(seen)).jsonValue()) as number);
    await context.close();
  }
  times.sort((one, other) => one - other);
  return { name, value: `${times[STARTS >> 1]!.toFixed(0)} ms, ${times[0]!.toFixed(0)} ms at best` };
}

/** Returns the storage of a browser in which sample user 1 is signed in, without the parameter `as` in the URL. */
async function signedIn(browser: Browser, url: string) {
  const context = await browser.newContext();
  const page = await context.newPage();
  await page.goto(`${url}/?as=1&hurry`);
  await page.locator('[data-page="/bottomTabbar"] button').first().waitFor();
  await page.evaluate(() => {
    for (const [key, value] of Object.entries(localStorage))
      localStorage.setItem(key.replace('tarsel.1.', 'tarsel..'), value);
  });
  const state = await context.storageState();
  await context.close();
  return state;
}

/** Measures how soon the first page is visible on a slow CPU, and how soon home can be used on a slow network. */
export async function bench(): Promise<Figure[]> {
  const { url, close } = await startService();
  const browser = await launch();
  const storageState = await signedIn(browser, url);
  const figures = [
    await measure(
      'until the launch page is painted',
      url,
      () => browser.newContext(),
      (devTools) => devTools.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN }),
      () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime,
    ),
    await measure(
      'until home can be used on a slow network',
      url,
      () => browser.newContext({ storageState }),
      (devTools) => devTools.send('Network.emulateNetworkConditions', SLOW_NETWORK),
      () => {
        const isThere = document.querySelector('[data-page="/bottomTabbar"] button');
        return isThere && !document.getElementById('launch') ? performance.now() : undefined;
      },
    ),
  ];
  await browser.close();
  await close();
  return figures;
}
