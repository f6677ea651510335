import { mkdirSync } from 'node:fs';
import type { Page } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import { useApp } from './support/app';
import { layoutFaults, WINDOW_SIZES } from './support/layoutFaults';
import { show, testablePages } from './support/openings';

/**
 * Takes a picture of every page in every window size, for people to look at. Without `GALLERY` it is skipped.
 *
 *     GALLERY=FOLDER npx vitest run tests/gallery.test.ts
 *     GALLERY=FOLDER THEME=dark npx vitest run tests/gallery.test.ts -t "pad /MeetingMember"
 */
const { GALLERY, THEME = 'light' } = process.env;

describe.runIf(GALLERY).each(['phone', 'pad', 'tv'] as const)('%s', (device) => {
  const app = useApp();
  let page: Page;
  beforeAll(async () => {
    page = await app.visit({ device, query: { as: '1', theme: THEME } });
    await page.emulateMedia({ reducedMotion: 'reduce' });
  });

  test.each(testablePages)('%s', async (name) => {
    await show(page, name);
    const at = String(testablePages.indexOf(name)).padStart(2, '0');
    const faults = await layoutFaults(page, WINDOW_SIZES[device], async (size) => {
      const folder = `${GALLERY}/${device}-${size}`;
      mkdirSync(folder, { recursive: true });
      await page.waitForTimeout(300); // images and animations
      await page.screenshot({ path: `${folder}/${at}-${name.slice(1)}.png` });
    });
    expect(faults).toEqual([]);
  });
});
