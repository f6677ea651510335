import { startService } from '../../service/Service';
import { launch } from '../support/browser';
import type { Figure } from './run';

const SLOWER = 6;
const STARTS = 9;

/** How soon somebody sees something on a processor six times slower, each time in a new browser window. */
export async function bench(): Promise<Figure[]> {
  const { url, close } = await startService();
  const browser = await launch();
  const paints: number[] = [];
  for (let start = 0; start < STARTS; start++) {
    const page = await browser.newPage();
    const devTools = await page.context().newCDPSession(page);
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: SLOWER });
    await page.goto(url);
    const paint = await page.waitForFunction(
      () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime,
    );
    paints.push((await paint.jsonValue()) as number);
    await page.close();
  }
  await browser.close();
  await close();
  paints.sort((one, other) => one - other);
  const value = `${paints[STARTS >> 1]!.toFixed(0)} ms, ${paints[0]!.toFixed(0)} ms at best`;
  return [{ name: 'until the launch page is painted', value }];
}
