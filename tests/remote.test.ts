import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useApp } from './support/app';

const app = useApp();

/** What can be pressed on the page on top but not reached by arrow keys from where the focus is. */
const unreachable = (page: Page) =>
  page.evaluate(async () => {
    const top = [...document.querySelectorAll('[data-scope]')]
      .filter((scope) => scope.getClientRects().length)
      .pop();
    const controls = [
      ...(top?.querySelectorAll<HTMLElement>('button, a[href], input, textarea') ?? []),
    ].filter(
      (control) => control.matches(':enabled, a') && control.checkVisibility({ visibilityProperty: true }),
    );
    const reached = new Set([document.activeElement as HTMLElement]);
    for (const from of reached) {
      for (const key of ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight']) {
        from.focus();
        from.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
        await new Promise((done) => setTimeout(done));
        reached.add(document.activeElement as HTMLElement);
      }
    }
    return controls
      .filter((control) => control.isConnected && !reached.has(control))
      .map((control) => control.ariaLabel ?? control.textContent ?? control.outerHTML);
  });

let page: Page;
beforeAll(async () => {
  page = await app.visit({ device: 'tv', query: { as: '1' } });
});

test.each([
  '/bottomTabbar',
  '/EnterMeeting',
  '/SystemSet',
  '/GeneralSet',
  '/AccountSafety',
  '/SetSelfInfo',
  '/SelectPhotoAlbums',
])('a remote control reaches everything on %s', async (name) => {
  if (name !== '/bottomTabbar') await page.evaluate((route) => void window.host?.open(route), name);
  await page.locator(`[data-page="${name}"] :focus`).waitFor();
  expect(await unreachable(page)).toEqual([]);
});
