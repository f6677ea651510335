import type { Page, Request } from 'playwright-core';
import { expect, test } from 'vitest';
import { useApp } from './support/app';
import { closed, fill, focused, join, keys, onPage, open, pages, press } from './support/steps';

const app = useApp();
const crashes = () =>
  window.host!.calls.filter(({ method }) => method === 'postCatchedException').map((call) => call.arguments);

/** Whether the client looks for a newer build with this request. */
const isBuildCheck = (request: Request) =>
  request.resourceType() === 'fetch' && new URL(request.url()).pathname === '/';
/** Lets the client find a newer build. After a reload, the running one is there again. */
const deploy = (page: Page) =>
  page.route(`${app.url}/*`, (route) =>
    isBuildCheck(route.request())
      ? route.fulfill({ body: '<script src="/assets/newer.js"></script><main id="launch">' })
      : route.fallback(),
  );

test('asks twice for the privacy terms at the first start, and sends nothing before the user agrees', async () => {
  const page = await app.visit();
  const sent: string[] = [];
  page.on('request', (request) => request.url().includes('/assets/') || sent.push(request.resourceType()));
  await press(page, '拒绝');
  await page.getByRole('button', { name: '不同意并退出' }).waitFor();
  await page.evaluate(() => window.host!.open('/EnterMeeting'));
  await page.evaluate(() => window.host!.call('pushPadPage', { name: '/EnterMeeting' }));
  expect(await pages(page)).toHaveLength(1);
  await page.evaluate(() => Promise.reject(new Error('before the consent')).catch(() => {}));
  expect(sent.filter((type) => type === 'fetch')).toEqual([]);
  expect(await page.evaluate(() => window.host!.calls.map(({ method }) => method))).not.toContain(
    'getDeviceInfo',
  );
  await press(page, '不同意并退出');
  await page.waitForURL('about:blank');

  const secondVisit = await app.visit({ context: page.context() });
  await press(secondVisit, '同意');
  await secondVisit.getByRole('alertdialog').waitFor({ state: 'detached' });
  const thirdVisit = await app.visit({ context: page.context() });
  await onPage(thirdVisit, '/login');
});

test('the introduction works with a remote control', async () => {
  const page = await app.visit({ device: 'tv' });
  await expect.poll(() => focused(page)).toBe('同意');
  await keys(page, 'Escape');
  await keys(page, 'ArrowLeft');
  expect(await focused(page)).toBe('拒绝');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('同意并继续');
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('立即体验');
  await keys(page, 'ArrowUp');
  const slide = page.getByRole('slider', { name: '介绍' });
  for (const title of ['共享协助', '信息分享', '视频会议']) {
    await keys(page, 'ArrowRight');
    await expect.poll(() => slide.getAttribute('aria-valuetext')).toBe(title);
  }
  await keys(page, 'ArrowDown');
  await keys(page, 'Enter');
  await onPage(page, '/login');
});

test('reports each uncaught error once, without secrets', async () => {
  const page = await app.signIn(1);
  await page.evaluate(() => {
    setTimeout(() => {
      throw new Error('GET /x?pwd=abc&token=def failed');
    });
    const error = new Error('{"password":"123456"}');
    Promise.reject(error);
    Promise.reject(error);
  });
  await expect.poll(() => page.evaluate(crashes)).toHaveLength(2);
  const sent = JSON.stringify(await page.evaluate(crashes));
  expect(sent).toContain('pwd=***&token=***');
  expect(sent).not.toMatch(/abc|123456/);
});

test('loads each file of the application once', async () => {
  const page = await app.signIn(1);
  const sent = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name, transferSize }) => name.includes('/assets/') && transferSize)
      .map(({ name }) => name),
  );
  expect(sent.length).toBeGreaterThan(0);
  expect(sent).toHaveLength(new Set(sent).size);
  // Firefox would report an error for a link to a script that is already loading, and the page would reload endlessly
  expect(await page.locator('link[rel=modulepreload]').count()).toBe(0);
});

test('the Back button of the browser closes one page, but never leaves the application', async () => {
  const page = await app.signIn(1);
  await page.locator('[data-page="/bottomTabbar"]').click({ position: { x: 2, y: 2 } });
  await open(page, '/EnterMeeting');
  for (let step = 0; step < 3; step++) {
    await page.goBack();
    await page.waitForFunction(() => history.state === 'guard');
    await closed(page, '/EnterMeeting');
  }
  await onPage(page, '/bottomTabbar');
  expect(page.url()).toContain(app.url);
});

test('reports an error if the host app opens a page without the required arguments', async () => {
  const page = await app.signIn(1);
  expect(await page.evaluate(() => window.host!.open('/passwordLogin'))).toBeUndefined();
  expect(await pages(page)).toHaveLength(1);
  expect(await page.evaluate(crashes)).toHaveLength(1);
});

test('the on-screen keyboard doesn’t change the size of the page, also after a rotation', async () => {
  const page = await app.visit();
  await press(page, '同意');
  await press(page, '立即体验');
  await page.getByPlaceholder('请输入手机号/座机号').click();
  const unit = () => page.evaluate(() => document.documentElement.style.getPropertyValue('--dh'));
  const sizes = [];
  for (const [width, height] of [
    [375, 420],
    [812, 160],
    [812, 375],
  ] as const) {
    await page.setViewportSize({ width, height });
    await page.waitForFunction((wide) => innerWidth === wide, width);
    sizes.push(await unit());
  }
  expect(sizes).toEqual(['1px', '1px', '1px']);
});

test('removes the password of an invitation from the URL', async () => {
  const arg = btoa('10000002|123456');
  const page = await app.visit({ query: { arg } });
  await page.getByRole('button', { name: '同意', exact: true }).waitFor();
  expect(page.url()).not.toContain('arg');
  const broken = await app.visit({ query: { arg: '%%%' } });
  await broken.getByRole('button', { name: '同意', exact: true }).waitFor();
});

test('reloads when a newer build has replaced missing code, but not during a meeting', async () => {
  const page = await app.signIn(1);
  for (const missing of [/HistoryHome.*js/, /(MeetingManager|WelcomeLogin).*js/])
    await page.route(missing, (route) => route.fulfill({ status: 404 }));
  await press(page, '历史会议');
  await page.getByText('网络连接异常').waitFor();
  await deploy(page);
  await Promise.all([page.waitForEvent('load'), press(page, '历史会议')]);
  // the home page preloads this file, and would reload again
  await page.unroute(/HistoryHome.*js/);
  await onPage(page, '/bottomTabbar');

  await Promise.all([page.waitForRequest(isBuildCheck), join(page)]);
  await fill(page, '请输入会议号', '10000002');
  await Promise.all([page.waitForEvent('load'), keys(page, 'Escape')]);
  await onPage(page, '/bottomTabbar');

  await page.evaluate(() => window.host!.call('pushTokenExpired'));
  await Promise.all([page.waitForEvent('load'), press(page, '确定')]);
  await onPage(page, '/bottomTabbar');
});

test('a TV loads a newer build after an hour without key presses', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  await page.clock.install();
  await page.reload();
  await onPage(page, '/bottomTabbar');
  const updateChecks: string[] = [];
  page.on('request', (request) => isBuildCheck(request) && updateChecks.push(request.url()));
  for (let turn = 0; turn < 2; turn++) {
    await page.clock.fastForward('59:00');
    await keys(page, 'ArrowDown');
  }
  expect(updateChecks).toEqual([]);
  await deploy(page);
  await Promise.all([page.waitForEvent('load'), page.clock.fastForward('01:00:00')]);
  await onPage(page, '/bottomTabbar');
});

test('the launch page says that storage is blocked', async () => {
  const page = await app.visit();
  await page.addInitScript(() => Object.defineProperty(window, 'localStorage', { value: null }));
  await page.reload();
  await page.getByText('请允许本应用在此设备上保存数据').waitFor();
});

test('the launch page has the selected theme before scripts and style sheets are loaded', async () => {
  const page = await app.visit();
  await page.evaluate(() => localStorage.setItem('tarsel..isDarkTheme', 'true'));
  let load = () => {};
  const loaded = new Promise<void>((go) => {
    load = go;
  });
  await page.route('**/assets/*', (route) => loaded.then(() => route.continue()));
  await page.reload({ waitUntil: 'commit' });
  await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length);
  const launch = page.locator('#launch');
  expect(await launch.evaluate((one) => getComputedStyle(one).backgroundColor)).toBe('rgb(31, 31, 31)');
  load();
  await launch.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '同意', exact: true }).waitFor();
});
