import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page, Route } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { RouteName } from '../src/core/navigation';
import { useApp } from './support/app';
import { launch } from './support/browser';
import { isOldestSupported, launchOldest } from './support/oldestEngine';
import { closed, inRoom, join, keys, onPage, pages, press } from './support/steps';

/** The tests also run in the oldest engine, because older engines cache a failed import until the page is reloaded. */
const engines = [
  { engine: 'the current engine', open: launch, runs: true },
  { engine: 'the oldest engine', open: launchOldest, runs: isOldestSupported },
].filter(({ runs }) => runs);

/** Blocks requests for these files. Returns a function that allows them again. */
async function block(page: Page, files: RegExp) {
  let isBlocked = true;
  await page.route(files, (route) => (isBlocked ? route.abort() : route.continue()));
  return () => {
    isBlocked = false;
  };
}

/** Waits until a request for a file with this name has failed. */
const lost = (page: Page, name: string) =>
  page.waitForEvent('requestfailed', (request) => request.url().includes(name));

type Routes = { readonly [name: string]: RouteName };

/** Presses each control, and expects that its page can't be loaded. */
async function expectFailures(page: Page, routes: Routes) {
  for (const [name, route] of Object.entries(routes)) {
    await Promise.all([page.waitForEvent('requestfailed'), press(page, name)]);
    await closed(page, route);
  }
}

async function openEach(page: Page, routes: Routes) {
  for (const [name, route] of Object.entries(routes)) {
    await press(page, name);
    await onPage(page, route);
    await keys(page, 'Escape');
    await closed(page, route);
  }
}

/**
 * Starts a proxy for the application whose first response for each file is wrong. Browsers may cache all
 * responses for a year, also the wrong ones.
 */
async function startFaultyProxy(port: number, fault: 'half a file' | 'an HTML page'): Promise<Server> {
  const requested = new Set<string>();
  const server = createServer(({ url = '', method, headers }, reply) => {
    const cached = url.startsWith('/assets/') && { 'cache-control': 'max-age=31536000, immutable' };
    const isWrong = cached && !requested.has(url);
    if (isWrong) requested.add(url);
    if (isWrong && fault === 'an HTML page') {
      const status = requested.size % 2 ? 404 : 200;
      return reply.writeHead(status, { 'content-type': 'text/html', ...cached }).end('<!doctype html>');
    }
    const uncompressed = { ...headers, 'accept-encoding': 'identity' };
    request({ port, path: url, method, headers: uncompressed }, async (answer) => {
      const file = Buffer.concat(await answer.toArray());
      const sent = isWrong ? file.subarray(0, file.length / 2) : file;
      const length = { 'content-length': sent.length };
      reply.writeHead(answer.statusCode ?? 0, { ...answer.headers, ...cached, ...length }).end(sent);
    }).end();
  });
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));
  return server;
}

describe.each(engines)('in $engine', ({ open }) => {
  const app = useApp(open);

  test('opens the pages that could not be loaded as soon as the network is back', async () => {
    const requested = {
      加入会议: '/EnterMeeting',
      预定会议: '/CreatOrderMeeting',
      历史会议: '/HistoryHome',
    } as const;
    const page = await app.signIn(1);
    await page.context().setOffline(true);
    await expectFailures(page, requested);
    await page.context().setOffline(false);
    await openEach(page, requested);
  });

  test('loads the panels of a meeting again in the background after they failed to load', async () => {
    const panels = {
      参会人: '/MeetingMember',
      共享: '/MeetingShartStart',
      更多: '/MeetingHomeMoreSet',
    } as const;
    const page = await app.signIn(1);
    const allow = await block(page, /assets.Meeting(Member|Share|HomeMore)/);
    await join(page);
    await inRoom(page);
    await expectFailures(page, panels);
    await Promise.all([page.waitForResponse(/assets.MeetingHomeMoreSet.*js/), allow()]);
    await openEach(page, panels);
  });

  test("while code can't be loaded, accepts the privacy terms, and responds to the host app later", async () => {
    const page = await app.visit();
    await page.addInitScript(() => {
      const sent: { method?: string; id: number }[] = [];
      window.hostPort = { onmessage: null, postMessage: (text) => void sent.push(JSON.parse(text)) };
      Object.assign(window, { sent });
    });
    const allow = await block(page, /hostMethods[^/]*\.js/);
    await Promise.all([page.waitForRequest(/hostMethods/), page.reload()]);
    await press(page, '同意');
    await page.getByRole('alertdialog').waitFor({ state: 'detached' });

    const call = { id: 7, channel: 'application', method: 'savePushToken', arguments: 'token' };
    await page.evaluate((data) => window.hostPort!.onmessage!({ data }), JSON.stringify(call));
    allow();
    const sent = () => page.evaluate('window.sent');
    await expect.poll(sent).toContainEqual({ id: 7, result: null });
    await expect.poll(sent).toContainEqual(expect.objectContaining({ method: 'getDeviceInfo' }));
  });

  test('shows a call that arrived before the start as soon as its code can be loaded', async () => {
    const page = await app.signIn(2);
    const call = JSON.stringify({ createuname: '张三', confid: '10000001' });
    await page.evaluate(
      (kept) => localStorage.setItem('tarsel.2.notificationData', kept),
      JSON.stringify(call),
    );
    const allow = await block(page, /incomingCalls.*js/);
    await page.reload();
    await onPage(page, '/bottomTabbar');
    await lost(page, 'incomingCalls');
    allow();
    await onPage(page, '/InvitedJoinMeeting');
  });

  test('shows the busy indicator while the code of a meeting is loading', async () => {
    const page = await app.signIn(2);
    let allow = () => {};
    const allowed = new Promise<void>((resolve) => {
      allow = resolve;
    });
    await page.route('**/WebSocketManager*.js', (route) => allowed.then(() => route.continue()));
    await page.reload();
    await join(page);
    await page.getByText('请求中...').waitFor();
    allow();
    await inRoom(page);
  });

  test("leaves a meeting whose page can't be loaded, and waits for a page that loads slowly", async () => {
    const page = await app.signIn(2);
    const allow = await block(page, /InRoomPage.*js/);
    await join(page);
    await page.getByText('离开会议', { exact: true }).waitFor();
    await expect.poll(() => pages(page)).toHaveLength(1);

    allow();
    const wanted = new Promise<Route>((hold) => void page.route('**/InRoomPage*.js', hold, { times: 1 }));
    await join(page);
    await page.locator('[data-page="/InMeeting"]').waitFor();
    await keys(page, 'Escape');
    await (await wanted).continue();
    await page.locator('[data-page="/InMeeting"]').getByRole('button', { name: '离开' }).waitFor();
  });

  test.each(['half a file', 'an HTML page'] as const)(
    'starts and opens a page although the browser has cached %s',
    async (fault) => {
      const server = await startFaultyProxy(Number(new URL(app.url).port), fault);
      const page = await (await app.visit()).context().newPage();
      await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/?as=1&hurry=blindly`);
      await page.locator('body > main').waitFor({ state: 'detached' });
      const home = page.locator('[data-page="/bottomTabbar"]');
      expect(await home.evaluate((one) => getComputedStyle(one).position)).toBe('fixed');
      await openEach(page, { 历史会议: '/HistoryHome' });
      server.close();
    },
  );

  test('shows the first page as soon as its files can be loaded', async () => {
    const page = await app.visit();
    const allowStart = await block(page, /index.*js/);
    const allowBrowser = await block(page, /browser.*js/);
    const allowPage = await block(page, /first.*js/);
    await Promise.all([lost(page, 'index'), page.reload()]);
    await Promise.all([lost(page, 'browser'), allowStart()]);
    await Promise.all([lost(page, 'first'), allowBrowser()]);
    allowPage();
    const agree = page.getByRole('button', { name: '同意', exact: true });
    await agree.waitFor();

    const allowStyle = await block(page, /style.*css/);
    await Promise.all([lost(page, 'css'), page.reload()]);
    await agree.waitFor({ state: 'attached' });
    expect(await page.locator('body > main').isVisible()).toBe(true);
    await Promise.all([page.waitForEvent('load'), allowStyle()]);
  });
});
