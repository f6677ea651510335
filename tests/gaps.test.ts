import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page, Route } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { RouteName } from '../src/core/navigation';
import { useApp } from './support/app';
import { launch } from './support/browser';
import { launchOldest, runsHere } from './support/oldestEngine';
import { closed, inRoom, join, keys, onPage, pages, press } from './support/steps';

/** Older ones remember for good what could not be loaded once. */
const engines = [
  { engine: 'today’s engine', open: launch, runs: true },
  { engine: 'the oldest engine', open: launchOldest, runs: runsHere },
].filter(({ runs }) => runs);

/** Loses these files until the answered function is called. */
async function lose(page: Page, files: RegExp) {
  let isAway = true;
  await page.route(files, (route) => (isAway ? route.abort() : route.continue()));
  return () => {
    isAway = false;
  };
}

type Routes = { readonly [name: string]: RouteName };

/** Presses each, and nothing opens. */
async function missEach(page: Page, routes: Routes) {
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
 * A server before that of the application. Its first answer for each file is wrong, and browsers may keep all that it
 * answers for a year.
 */
async function serveWrongly(port: number, wrongly: 'half a file' | 'a page'): Promise<Server> {
  const asked = new Set<string>();
  const server = createServer(({ url = '', method, headers }, reply) => {
    const kept = url.startsWith('/assets/') && { 'cache-control': 'max-age=31536000, immutable' };
    const isWrong = kept && !asked.has(url);
    if (isWrong) asked.add(url);
    if (isWrong && wrongly === 'a page') {
      const status = asked.size % 2 ? 404 : 200;
      return reply.writeHead(status, { 'content-type': 'text/html', ...kept }).end('<!doctype html>');
    }
    const asItIs = { ...headers, 'accept-encoding': 'identity' };
    request({ port, path: url, method, headers: asItIs }, async (answer) => {
      const file = Buffer.concat(await answer.toArray());
      const sent = isWrong ? file.subarray(0, file.length / 2) : file;
      const length = { 'content-length': sent.length };
      reply.writeHead(answer.statusCode ?? 0, { ...answer.headers, ...kept, ...length }).end(sent);
    }).end();
  });
  await new Promise<void>((done) => void server.listen(0, '127.0.0.1', done));
  return server;
}

describe.each(engines)('in $engine', ({ open }) => {
  const app = useApp(open);

  test('at home, what was asked for in a gap of the network opens after it', async () => {
    const asked = {
      加入会议: '/EnterMeeting',
      预定会议: '/CreatOrderMeeting',
      历史会议: '/HistoryHome',
    } as const;
    const page = await app.signIn(1);
    await page.context().setOffline(true);
    await missEach(page, asked);
    await page.context().setOffline(false);
    await openEach(page, asked);
  });

  test('in a meeting, it is loaded again before anybody asks once more', async () => {
    const panels = {
      参会人: '/MeetingMember',
      共享: '/MeetingShartStart',
      更多: '/MeetingHomeMoreSet',
    } as const;
    const page = await app.signIn(1);
    const find = await lose(page, /assets.Meeting(Member|Share|HomeMore)/);
    await join(page);
    await inRoom(page);
    await missEach(page, panels);
    await Promise.all([page.waitForResponse(/assets.MeetingHomeMoreSet.*js/), find()]);
    await openEach(page, panels);
  });

  test('neither a missing network nor a silent host keeps anybody from agreeing, or a call from its answer', async () => {
    const page = await app.visit();
    await page.addInitScript(() => {
      const sent: { method?: string; id: number }[] = [];
      window.hostPort = { onmessage: null, postMessage: (text) => void sent.push(JSON.parse(text)) };
      Object.assign(window, { sent });
    });
    const find = await lose(page, /hostMethods[^/]*\.js/);
    await Promise.all([page.waitForRequest(/hostMethods/), page.reload()]);
    await press(page, '同意');
    await page.getByRole('alertdialog').waitFor({ state: 'detached' });

    const call = { id: 7, channel: 'application', method: 'savePushToken', arguments: 'token' };
    await page.evaluate((data) => window.hostPort!.onmessage!({ data }), JSON.stringify(call));
    find();
    const sent = () => page.evaluate('window.sent');
    await expect.poll(sent).toContainEqual({ id: 7, result: null });
    await expect.poll(sent).toContainEqual(expect.objectContaining({ method: 'getDeviceInfo' }));
  });

  test('nobody is in a meeting without its page, whether it is slow or cannot be loaded', async () => {
    const page = await app.signIn(2);
    const find = await lose(page, /InRoomPage.*js/);
    await join(page);
    await page.getByText('离开会议', { exact: true }).waitFor();
    await expect.poll(() => pages(page)).toHaveLength(1);

    find();
    const wanted = new Promise<Route>((hold) => void page.route('**/InRoomPage*.js', hold, { times: 1 }));
    await join(page);
    await page.locator('[data-page="/InMeeting"]').waitFor();
    await keys(page, 'Escape');
    await (await wanted).continue();
    await page.locator('[data-page="/InMeeting"]').getByRole('button', { name: '离开' }).waitFor();
  });

  test.each(['half a file', 'a page'] as const)(
    '%s that the browser has kept is got over, by the start and by a page',
    async (wrongly) => {
      const server = await serveWrongly(Number(new URL(app.url).port), wrongly);
      const page = await (await app.visit()).context().newPage();
      await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/?as=1&hurry=blindly`);
      await page.locator('body > main').waitFor({ state: 'detached' });
      const home = page.locator('[data-page="/bottomTabbar"]');
      expect(await home.evaluate((one) => getComputedStyle(one).position)).toBe('fixed');
      await openEach(page, { 历史会议: '/HistoryHome' });
      server.close();
    },
  );

  test('the first page comes as soon as it can be loaded', async () => {
    const page = await app.visit();
    const lost = (name: string) =>
      page.waitForEvent('requestfailed', (request) => request.url().includes(name));
    const findStart = await lose(page, /index.*js/);
    const findBrowser = await lose(page, /browser.*js/);
    const findPage = await lose(page, /first.*js/);
    await Promise.all([lost('index'), page.reload()]);
    await Promise.all([lost('browser'), findStart()]);
    await Promise.all([lost('first'), findBrowser()]);
    findPage();
    const agree = page.getByRole('button', { name: '同意', exact: true });
    await agree.waitFor();

    const findStyle = await lose(page, /style.*css/);
    await Promise.all([lost('css'), page.reload()]);
    await agree.waitFor({ state: 'attached' });
    expect(await page.locator('body > main').isVisible()).toBe(true);
    await Promise.all([page.waitForEvent('load'), findStyle()]);
  });
});
