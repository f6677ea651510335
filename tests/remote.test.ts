import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { RouteName } from '../src/core/navigation';
import { routes } from '../src/screens/routes';
import { useApp } from './support/app';
import type { Openings } from './support/openings';
import { walk } from './support/walk';

const files = import.meta.glob<Openings>('../src/screens/**/routes.testing.ts', {
  eager: true,
  import: 'default',
});
const openings: Openings = Object.assign({}, ...Object.values(files));

const HOME = '/bottomTabbar';
const app = useApp();
let page: Page;
beforeAll(async () => {
  page = await app.visit({ device: 'tv', query: { as: '1' } });
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

const onTop = () =>
  page.evaluate(() => [...document.querySelectorAll('[data-page]')].pop()?.getAttribute('data-page'));

/** Opens a page and what it lies on, unless that is there from the page before. */
async function open(name: RouteName) {
  const opening = openings[name];
  if (typeof opening !== 'object')
    throw new Error(`${name} has no opening in the routes.testing.ts beside its routes.ts`);
  const { over = HOME, args, by } = opening;
  if (name === HOME) await page.reload();
  else {
    if ((await onTop()) !== over) await page.keyboard.press('Escape');
    if ((await onTop()) !== over) await open(over);
    if (by) await by(page);
    else await page.evaluate(([route, given]) => void window.host?.open(route, given), [name, args] as const);
  }
  await page.locator(`[data-page="${name}"] :focus`).waitFor();
}

test.each(routes.map(({ name }) => name as RouteName))(
  'a remote control finds its way on %s',
  async (name) => {
    if (openings[name] === 'goes on by itself') return;
    await open(name);
    expect(await page.evaluate(walk)).toEqual([]);
    await page.keyboard.press('Escape');
  },
);
