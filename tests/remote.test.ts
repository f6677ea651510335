import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useApp } from './support/app';
import { show, standing } from './support/openings';
import { walk } from './support/walk';

const app = useApp();
let page: Page;
beforeAll(async () => {
  page = await app.visit({ device: 'tv', query: { as: '1' } });
  await page.emulateMedia({ reducedMotion: 'reduce' });
});

test.each(standing)('a remote control finds its way on %s', async (name) => {
  await show(page, name);
  await page.locator(`[data-page="${name}"] :focus`).waitFor();
  expect(await page.evaluate(walk)).toEqual([]);
});
