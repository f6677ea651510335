import type { Browser, BrowserContext, Page } from 'playwright-core';
import { afterAll, beforeAll } from 'vitest';
import { type Service, startService } from '../../service/Service';
import { launch } from './browser';

const SCREENS = {
  phone: { width: 375, height: 812 },
  pad: { width: 1112, height: 834 },
  tv: { width: 1280, height: 720 },
};

export interface Visit {
  device?: keyof typeof SCREENS;
  /** Parameters of the address, `as` among them. */
  query?: Record<string, string>;
  /** An earlier visitor's, to come back with what was stored. */
  context?: BrowserContext;
}

/** The built application and a service of its own, for one test file. */
export function useApp() {
  let service: Service;
  let browser: Browser;

  beforeAll(async () => {
    service = await startService();
    browser = await launch('--enable-spatial-navigation');
  });
  afterAll(async () => {
    await browser?.close();
    await service?.close();
  });

  return {
    get url() {
      return service.url;
    },
    /** Opens the application as somebody new would see it. */
    async visit({ device = 'phone', query = {}, context }: Visit = {}): Promise<Page> {
      const own = context ?? (await newVisitor(browser, device));
      const page = await own.newPage();
      const address = new URL(service.url);
      for (const [key, value] of Object.entries({ device, ...query })) address.searchParams.set(key, value);
      await page.goto(address.href);
      await page.waitForFunction(() => window.host ?? window.hostPort);
      return page;
    },
  };
}

const newVisitor = (browser: Browser, device: keyof typeof SCREENS) =>
  browser.newContext({
    viewport: SCREENS[device],
    hasTouch: device !== 'tv',
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    permissions: ['camera', 'microphone', 'clipboard-read', 'clipboard-write'],
  });
