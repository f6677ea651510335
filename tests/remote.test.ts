import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import type { RouteName } from '../src/core/navigation';
import { routes } from '../src/screens/routes';
import { useApp } from './support/app';
import type { Openings } from './support/openings';
import { open, pages } from './support/steps';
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

/** Opens a page and what it lies on, unless that is there from the page before. */
async function show(name: RouteName) {
  const opening = openings[name];
  if (typeof opening !== 'object')
    throw new Error(`${name} has no opening in the routes.testing.ts beside its routes.ts`);
  const { over = HOME, args, by } = opening;
  const isOnTop = async () => (await pages(page)).pop() === over;
  if (name === HOME) await page.reload();
  else {
    if (!(await isOnTop())) await page.keyboard.press('Escape');
    if (!(await isOnTop())) await show(over);
    if (by) await by(page);
    else await open(page, name, args);
  }
  await page.locator(`[data-page="${name}"] :focus`).waitFor();
}

test.each(routes.map(({ name }) => name as RouteName))(
  'a remote control finds its way on %s',
  async (name) => {
    if (openings[name] === 'goes on by itself') return;
    await show(name);
    expect(await page.evaluate(walk)).toEqual([]);
  },
);
