import { startSfu } from '../../service/sfu/startSfu';
import { launch } from '../support/browser';
import { openModule } from '../support/inBrowser';
import type { Figure } from './run';

type Module = typeof import('../support/mediaPage');
declare const tested: Module;

const ROUNDS = 11;
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

/** Measures how soon a new member sees another member's camera, compared with the minimum that a browser needs. */
export async function bench(): Promise<Figure[]> {
  const { address, close } = await startSfu();
  const browser = await launch('--autoplay-policy=no-user-gesture-required');
  const page = await openModule(browser, new URL('../support/mediaPage.ts', import.meta.url));
  await page.evaluate((url) => tested.publish(url, 'video'), address('room', 'publisher'));

  const times: Record<keyof Module['timeToFirstFrame'], number[]> = { bare: [], engine: [] };
  for (let round = 0; round < ROUNDS; round++) {
    for (const way of ['bare', 'engine'] as const) {
      const given = { way, url: address('room', 'viewer') };
      times[way].push(await page.evaluate(({ way, url }) => tested.timeToFirstFrame[way](url), given));
    }
  }
  await browser.close();
  await close();
  const [bare, engine] = [median(times.bare), median(times.engine)];
  return [
    { name: 'from `connect` to the first frame of a remote camera', value: `${engine.toFixed(0)} ms` },
    {
      name: 'the same with two peer connections and without the media engine',
      value: `${bare.toFixed(0)} ms`,
    },
    { name: 'ratio', value: (engine / bare).toFixed(2) },
  ];
}
