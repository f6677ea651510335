import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { useApp } from './support/app';
import { show, standing } from './support/openings';

const app = useApp();
let page: Page;
/** What the policy of the application's server has kept from the pages. */
const refused: string[] = [];
beforeAll(async () => {
  page = await app.visit({ query: { as: '1', theme: 'light' } });
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) refused.push(message.text());
  });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.addInitScript(axe.source);
  await page.reload();
});

/** What axe finds against WCAG 2.1 A and AA, in words; runs in the page. */
async function findings() {
  const root = document.documentElement;
  const find = async (theme: string, runOnly: string[]) => {
    root.dataset.theme = theme;
    const exclude = [['[role=img]']]; // the text of a picture may be faint, as a watermark's is
    const { violations } = await window.axe.run({ exclude }, { runOnly, resultTypes: ['violations'] });
    return violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${theme}: ${id}: ${html.slice(0, 200)} ${failureSummary}`),
    );
  };
  // The place for notices lies above the page; axe takes it for a cover, though it is empty.
  for (const one of document.querySelectorAll<HTMLElement>('[role=status]:empty')) one.style.display = 'none';
  return [
    ...(await find('dark', ['color-contrast'])),
    ...(await find('light', ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'])),
  ];
}

test.each(standing)('everybody can read and use %s', async (name) => {
  await show(page, name);
  expect([...(await page.evaluate(findings)), ...refused]).toEqual([]);
});

declare global {
  interface Window {
    axe: typeof axe;
  }
}
