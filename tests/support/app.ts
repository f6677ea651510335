import { readFileSync } from 'node:fs';
import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, inject } from 'vitest';
import { type Service, startService } from '../../service/Service';
import { dev } from '../../service/testing';
import { formatMeetingNumber } from '../../src/core/meetingNumber';
import { launch } from './browser';
import { inRoom, join, onPage } from './steps';

const SCREENS = {
  phone: { width: 375, height: 812 },
  pad: { width: 1112, height: 834 },
  tv: { width: 1280, height: 720 },
};

export interface Visit {
  device?: keyof typeof SCREENS;
  /** Parameters of the URL. */
  query?: Record<string, string>;
  /** The browser context of an earlier visit, to use its stored data again. */
  context?: BrowserContext;
}

/** The Content-Security-Policy of `docs/nginx.conf`, for servers with these origins. */
export const policyFor = (otherOrigins: string) =>
  /Content-Security-Policy "(.*)"/
    .exec(readFileSync('docs/nginx.conf', 'utf8'))![1]!
    .replaceAll('$other_origins', otherOrigins);

/** All test files of a worker share one service and one browser of each kind. They end with the worker. */
const started = new Map<typeof launch, Promise<[Service, Browser]>>();
function start(open: typeof launch) {
  const running =
    started.get(open) ??
    Promise.all([
      startService({ application: inject('application'), policy: policyFor('') }),
      open('--enable-spatial-navigation'),
    ]);
  started.set(open, running);
  return running;
}

/** The first start may have to download the browser. */
const START_TIMEOUT_MS = 300_000;

/**
 * Provides the application and its service to the tests of one file. After each test, its pages are closed and the
 * sample data is restored. Pages that `beforeAll` has opened stay open, and then the data stays as well.
 */
export function useApp(open = launch) {
  let service: Service;
  let browser: Browser;

  beforeAll(async () => {
    [service, browser] = await start(open);
  }, START_TIMEOUT_MS);
  const cleanUp = async (staying: BrowserContext[]) => {
    const leaving = browser.contexts().filter((one) => !staying.includes(one));
    await Promise.all(leaving.map((one) => one.close()));
    if (!staying.length) await app.dev('reset', {});
  };
  beforeEach(() => {
    const staying = browser.contexts();
    return () => cleanUp(staying);
  });
  afterAll(() => cleanUp([]));

  const app = {
    get url() {
      return service.url;
    },
    /** Sends a request to a path below `/dev/`: POST if there is a body, otherwise GET. */
    dev: (path: string, body?: object) => dev(service, path, body),

    /** Opens the application. Without `context`, it has no stored data, as at the first start. */
    async visit({ device = 'phone', query = {}, context }: Visit = {}): Promise<Page> {
      const usedContext = context ?? (await newContext(browser, device));
      const page = await usedContext.newPage();
      const address = new URL(service.url);
      const parameters = { device, hurry: 'blindly', ...query };
      for (const [key, value] of Object.entries(parameters)) address.searchParams.set(key, value);
      await page.goto(address.href);
      await page.waitForFunction(() => window.host ?? window.hostPort);
      return page;
    },

    /** Signs in a sample user, counted from 1, and returns their home page. */
    async signIn(as: number, { query, ...more }: Visit = {}): Promise<Page> {
      const page = await app.visit({ ...more, query: { as: String(as), ...query } });
      await onPage(page, '/bottomTabbar');
      return page;
    },

    /** Signs in a sample user and joins a meeting. */
    async enter(
      as: number,
      { number = '10000001', ...more }: Visit & { number?: string } = {},
    ): Promise<Page> {
      const page = await app.signIn(as, more);
      await join(page, number);
      await inRoom(page, formatMeetingNumber(number));
      return page;
    },
  };
  return app;
}

const newContext = (browser: Browser, device: keyof typeof SCREENS) =>
  browser.newContext({
    viewport: SCREENS[device],
    hasTouch: device !== 'tv',
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    permissions: ['camera', 'microphone', 'clipboard-read', 'clipboard-write'],
  });
