import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { contrastOverWhiteVideo } from './support/contrast';
import { layoutFaults, WINDOW_SIZES } from './support/layoutFaults';
import { show, testablePages } from './support/openings';
import { fill, press, top } from './support/steps';

const app = useApp();
let page: Page;
/** The messages of the browser about violations of the Content Security Policy. */
const blocked: string[] = [];
beforeAll(async () => {
  page = await app.visit({ query: { as: '1', theme: 'light' } });
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) blocked.push(message.text());
  });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.addInitScript(axe.source);
  await page.reload();
});

/** Returns the violations of WCAG 2.1 A and AA that axe finds, in both themes. Runs in the page. */
async function violationsOfWcag() {
  const root = document.documentElement;
  const find = async (theme: string, runOnly: string[]) => {
    root.dataset.theme = theme;
    const exclude = [['[role=img]']]; // a watermark may have a low contrast
    const { violations } = await window.axe.run({ exclude }, { runOnly, resultTypes: ['violations'] });
    return violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${theme}: ${id}: ${html.slice(0, 200)} ${failureSummary}`),
    );
  };
  // Hides the empty container of notices. It covers the page, and axe doesn't check elements that others cover.
  for (const one of document.querySelectorAll<HTMLElement>('[role=status]:empty')) one.style.display = 'none';
  return [
    ...(await find('dark', ['color-contrast'])),
    ...(await find('light', ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'])),
  ];
}

test.each(testablePages)('%s meets WCAG and fits every phone', async (name) => {
  await show(page, name);
  expect([...(await page.evaluate(violationsOfWcag)), ...blocked]).toEqual([]);
  expect(await layoutFaults(page, WINDOW_SIZES.phone)).toEqual([]);
  // In landscape, the on-screen keyboard leaves little height.
  const field = top(page).getByRole('textbox').first();
  if (await field.isVisible())
    expect(await layoutFaults(page, ['812x375', '812x230'], () => field.focus())).toEqual([]);
});

test('chat messages meet WCAG', async () => {
  await show(page, '/MeetingChat');
  const li = await Person.signIn(app, 2);
  await li.join('10000001');
  await li.act('POST chat', { msg_to_type: 1, receiver: '', content: { msg: '你好' } });
  await fill(page, '输入消息...', '大家好');
  await press(page, '发送');
  const chat = page.getByRole('log');
  for (const text of ['你好', '大家好']) await chat.getByText(text, { exact: true }).waitFor();
  expect(await page.evaluate(violationsOfWcag)).toEqual([]);
});

test.each(['phone', 'tv'] as const)(
  'on a %s, texts and icons of the room have enough contrast over a white video',
  async (device) => {
    await app.dev('crowd', { confid: '10000001', people: 1, cameras: 1 });
    const room = await app.enter(2, { device });
    await press(room, '更多');
    await press(room, '举手');
    await room.getByRole('alertdialog').getByRole('button', { name: '举手' }).click();
    await room.getByText('操作成功').waitFor();
    await room.getByText('操作成功').waitFor({ state: 'detached' });
    await room.locator('video').first().waitFor();
    const { names, tooLow } = await contrastOverWhiteVideo(room);
    expect(names).toEqual(expect.arrayContaining(['1000-0001', 'icon of 麦克风', 'icon of 已举手']));
    expect(tooLow).toEqual([]);
  },
);

declare global {
  interface Window {
    axe: typeof axe;
  }
}
