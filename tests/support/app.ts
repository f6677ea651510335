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
  /** Parameters of the address. */
  query?: Record<string, string>;
  /** An earlier visitor's, to come back with what was stored. */
  context?: BrowserContext;
}

/** The Content-Security-Policy of `docs/nginx.conf`, for servers with these origins. */
export const policyFor = (otherOrigins: string) =>
  /Content-Security-Policy "(.*)"/
    .exec(readFileSync('docs/nginx.conf', 'utf8'))![1]!
    .replaceAll('$other_origins', otherOrigins);

/** One service and one browser of a kind for all files that a worker tests, one after the other; they end with it. */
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

/** An engine may have to be fetched first. */
const FETCHED = 300_000;

/**
 * The application and its service, for one test file. Whoever came in a test has left after it, and the next one finds
 * the sample data anew, unless somebody is there for all of them.
 */
export function useApp(open = launch) {
  let service: Service;
  let browser: Browser;

  beforeAll(async () => {
    [service, browser] = await start(open);
  }, FETCHED);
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
    /** What the service offers below `/dev/`: with a body it is told something, else asked. */
    dev: (path: string, body?: object) => dev(service, path, body),

    /** Opens the application as somebody new would see it. */
    async visit({ device = 'phone', query = {}, context }: Visit = {}): Promise<Page> {
      const own = context ?? (await newVisitor(browser, device));
      const page = await own.newPage();
      const address = new URL(service.url);
      const parameters = { device, hurry: 'blindly', ...query };
      for (const [key, value] of Object.entries(parameters)) address.searchParams.set(key, value);
      await page.goto(address.href);
      await page.waitForFunction(() => window.host ?? window.hostPort);
      return page;
    },

    /** Sample user `as`, counted from 1, on the home page. */
    async signIn(as: number, { query, ...more }: Visit = {}): Promise<Page> {
      const page = await app.visit({ ...more, query: { as: String(as), ...query } });
      await onPage(page, '/bottomTabbar');
      return page;
    },

    /** Sample user `as` in a meeting. */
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

const newVisitor = (browser: Browser, device: keyof typeof SCREENS) =>
  browser.newContext({
    viewport: SCREENS[device],
    hasTouch: device !== 'tv',
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    permissions: ['camera', 'microphone', 'clipboard-read', 'clipboard-write'],
  });
