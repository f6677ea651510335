import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join as path } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '../service/Service';
import { Person } from '../service/testing';
import type { ApplicationMethods, HostChannels, PageMethods } from '../src/host/protocol';
import { policyFor, useApp } from './support/app';
import { closed, control, fill, inRoom, join, leave, onPage, press } from './support/steps';

const app = useApp();

type Handlers = { [Channel in keyof HostChannels]?: Partial<HostChannels[Channel]> };
type Message = {
  id: number;
  result?: unknown;
  channel: keyof HostChannels;
  method?: string;
  arguments: never;
};

/** A small host app, as described in `src/host/README.md`. It rejects methods that have no entry in `handlers`. */
class HostApp {
  /** The names of all methods that the application has called. */
  readonly calledMethods: string[] = [];
  /** The last argument of each method. The keys have the channel, for example "screenLight.keep". */
  readonly given = new Map<string, unknown>();
  #sent = 0;
  readonly #waiting = new Map<number, (result: unknown) => void>();

  constructor(
    readonly page: Page,
    readonly handlers: Handlers,
  ) {}

  /** Loads the application from this URL. */
  async load(address: string) {
    await this.page.exposeFunction('toHostApp', (text: string) => this.#receive(JSON.parse(text)));
    await this.page.addInitScript((origin) => {
      const { toHostApp } = window as unknown as { toHostApp: (text: string) => void };
      if (location.origin === origin)
        window.hostPort = { onmessage: null, postMessage: (text) => toHostApp(text) };
    }, address);
    await this.page.goto(address);
  }

  async #receive({ id, result, channel, method, arguments: given }: Message) {
    if (!method) return this.#waiting.get(id)?.(result);
    this.calledMethods.push(method);
    this.given.set(`${channel}.${method}`, given);
    const methods: { [method: string]: (given: never) => unknown } = { ...this.handlers[channel] };
    const handler = methods[method];
    if (handler) this.#send({ id, result: (await handler(given)) ?? null });
    else this.#send({ id, error: { code: 'unknown', message: method } });
  }

  async #send(message: object) {
    const text = JSON.stringify(message);
    // A page that has reloaded in the meantime needs no response.
    await this.page.evaluate((data) => window.hostPort?.onmessage?.({ data }), text).catch(() => {});
  }

  async call(method: keyof (ApplicationMethods & PageMethods), given?: unknown): Promise<unknown> {
    const id = ++this.#sent;
    const response = new Promise((done) => this.#waiting.set(id, done));
    await this.#send({ id, channel: 'application', method, arguments: given });
    return response;
  }
}

const files = mkdtempSync(path(tmpdir(), 'package-'));
let served: Service;
/** The origin of the privacy policy. */
let privacy: string;
let hostApp: HostApp;
/** The colour of the icons in the system's bars. */
let iconColour: string;

/** Builds the application for the package of a host app, and serves it from another origin than the service. */
async function buildPackage(): Promise<string> {
  const url = `${app.url}/`;
  const addresses = { VITE_API: url, VITE_WEB: url, VITE_MEDIA: url, VITE_PUSH: url.replace('http', 'ws') };
  execFileSync('node', ['node_modules/vite/bin/vite.js', 'build', '--outDir', files, '--logLevel', 'error'], {
    env: { ...process.env, NODE_ENV: 'production', ...addresses },
  });
  privacy = app.url.replace(/\d+$/, '9990');
  const policy = policyFor(`${app.url} ${addresses.VITE_PUSH} ${privacy}`);
  served = await startService({ application: files, policy });
  return served.url;
}

async function signIn(page: Page) {
  await press(page, '同意');
  await press(page, '立即体验');
  await fill(page, '请输入手机号/座机号', '13800000001');
  await page.getByRole('checkbox', { name: '我已阅读并同意' }).check();
  await press(page, '下一步');
  await fill(page, '请输入密码', 'meeting_1');
  await press(page, '登录');
  await press(page, '获取验证码');
  await page.getByText('获取验证码成功').waitFor();
  await fill(page, '请输入验证码', (await app.dev('sms?utel=13800000001')).code);
  await press(page, '完成');
  await onPage(page, '/bottomTabbar');
}

/** Sets a cookie, as the cookie store of a web view does. */
async function setCookie(page: Page, address: string, text: string) {
  const [[name = '', value = ''] = [], ...rest] = text.split('; ').map((part) => part.split('='));
  const { path: at, samesite, 'max-age': age } = Object.fromEntries(rest);
  expect([samesite, text.includes('; secure')]).toEqual(['none', true]);
  const cookie = { name, value, domain: new URL(address).hostname, path: at, expires: age ? 0 : -1 };
  await page.context().addCookies([{ ...cookie, secure: true, sameSite: 'None' }]);
}

beforeAll(async () => {
  const page = await app.visit();
  hostApp = new HostApp(page, {
    application: { checkDevice: () => 0 },
    device: { getDeviceInfo: () => ({ manufacturer: 'A', model: 'B', sdkInt: 30, id: 'C' }) },
    captcha: { show: () => ({ validate: 'passed' }) },
    cookies: { set: ({ address, cookie }) => setCookie(page, address, cookie) },
    backgroundExecution: { initialize: () => true, enableBackgroundExecution: () => true },
    audioRoute: { selectedAudioOutput: () => 2 as never },
    systemBars: {
      show(style) {
        iconColour = style.icons;
      },
    },
  });
  await hostApp.load(await buildPackage());
  await signIn(page);
}, 60_000);

afterAll(async () => {
  await served.close();
  rmSync(files, { recursive: true });
});

test('shows avatars and plays recordings from another origin', async () => {
  const { page } = hostApp;
  const avatar = page.locator('[data-page="/bottomTabbar"] img').first();
  await expect.poll(() => avatar.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBeGreaterThan(0);
  const closing = hostApp.call('openRoute', { name: '/HistoryMeetRecordList' });
  await press(page, /^产品需求评审 /);
  await control(page, /^音频/).first().click();
  await press(page, '播放');
  const inTime = () =>
    page
      .locator('audio')
      .first()
      .evaluate((one: HTMLAudioElement) => one.currentTime);
  await expect.poll(inTime).toBeGreaterThan(0);
  await hostApp.call('systemBack');
  await hostApp.call('systemBack');
  expect(await closing).toBeNull();
});

test('shows the privacy policy from its own server', async () => {
  const { page } = hostApp;
  await page.route(`${privacy}/**`, (route) => route.fulfill({ body: 'privacy' }));
  const closing = hostApp.call('openRoute', { name: '/SystemSet' });
  await page.getByText(/^1\.0\.0 \([\w-]{8}\)$/).waitFor();
  await press(page, '隐私政策');
  await page.frameLocator('iframe').getByText('privacy').waitFor();
  await hostApp.call('systemBack');
  await hostApp.call('systemBack');
  await closing;
});

test('sets light system icons on black pages, and dark ones on white pages', async () => {
  const { page } = hostApp;
  expect(iconColour).toBe('dark');
  await join(page);
  await inRoom(page);
  await press(page, '离开');
  await onPage(page, '/EndMeeting');
  expect(iconColour).toBe('light');
  await press(page, '离开会议');
  await expect.poll(() => iconColour).toBe('dark');
});

test("follows changes of the system's theme", async () => {
  const { page } = hostApp;
  const closing = hostApp.call('openRoute', { name: '/GeneralSet' });
  await press(page, '跟随系统');
  await page.emulateMedia({ colorScheme: 'dark' });
  await expect.poll(() => iconColour).toBe('light');
  await page.emulateMedia({ colorScheme: 'light' });
  await expect.poll(() => iconColour).toBe('dark');
  await hostApp.call('systemBack');
  await closing;
});

test('a meeting keeps the screen on, allows landscape, runs in the background and sets the audio output', async () => {
  const { page, calledMethods, given } = hostApp;
  await join(page);
  await inRoom(page);
  await expect.poll(() => calledMethods).toContain('enableBackgroundExecution');
  await expect
    .poll(() => Object.fromEntries(given))
    .toMatchObject({
      'screenLight.keep': { on: true },
      'orientation.lock': { landscape: true },
      'audioRoute.enableSpeakerphone': { enable: false },
    });
  const closing = hostApp.call('openRoute', { name: '/WaterMarkSet' });
  await onPage(page, '/WaterMarkSet');
  expect(
    await page.locator('[data-page="/InMeeting"]').isVisible(),
    'the room is visible behind a panel',
  ).toBe(true);
  await hostApp.call('systemBack');
  await closing;
  await leave(page);
  await expect.poll(() => given.get('screenLight.keep')).toEqual({ on: false });
});

const background = () => hostApp.page.evaluate(() => getComputedStyle(document.body).backgroundColor);

test("a panel leaves the host app's screen visible around it, and the home page returns after it", async () => {
  const { page } = hostApp;
  const home = page.locator('[data-page="/bottomTabbar"]');
  const chosen = hostApp.call('openRoute', { name: '/WaterMarkSet' });
  await onPage(page, '/WaterMarkSet');
  expect([await home.isVisible(), await background()]).toEqual([false, 'rgba(0, 0, 0, 0)']);
  await press(page, '多行');
  await press(page, '确定');
  expect(await chosen).toBe(2);
  await home.waitFor();
  expect(await background()).not.toBe('rgba(0, 0, 0, 0)');

  const chatting = hostApp.call('openRoute', { name: '/LiveMeetChat' });
  await onPage(page, '/LiveMeetChat');
  await hostApp.call('systemBack');
  expect(await chatting).toBeNull();
  expect(hostApp.calledMethods).toContain('back');
});

test("a panel that opens during the start leaves the host app's screen visible as well", async () => {
  const { page, handlers } = hostApp;
  const { checkDevice } = handlers.application!;
  const chosen = new Promise((open) => {
    handlers.application!.checkDevice = () => {
      open(hostApp.call('openRoute', { name: '/WaterMarkSet' }));
      return 0;
    };
  });
  await page.reload();
  const home = page.locator('[data-page="/bottomTabbar"]');
  await home.waitFor({ state: 'attached' });
  expect([await home.isVisible(), await background()]).toEqual([false, 'rgba(0, 0, 0, 0)']);
  await press(page, '确定');
  expect(await chosen).toBe(1);
  await home.waitFor();
  Object.assign(handlers.application!, { checkDevice });
});

test('on each start, the host app ends what it still does for an interrupted meeting', async () => {
  const { page, calledMethods, given } = hostApp;
  calledMethods.length = 0;
  given.clear();
  await page.reload();
  await onPage(page, '/bottomTabbar');
  expect(calledMethods).toEqual(expect.arrayContaining(['disableBackgroundExecution', 'endShare']));
  expect(given.get('screenLight.keep')).toEqual({ on: false });
  expect(given.get('captureBlocking.set')).toEqual({ blocked: false });
});

test('loads the address book when the user returns from the settings and has granted the permission', async () => {
  const { page, handlers } = hostApp;
  let permission: 'granted' | 'permanentlyDenied' = 'permanentlyDenied';
  handlers.permissions = { request: () => permission, openSettings() {} };
  handlers.contacts = { getContacts: () => [{ name: '王芳', phones: ['13900000000'] }] };
  const closing = hostApp.call('openRoute', { name: '/contactSelect', arguments: { type: 'single' } });
  await press(page, '前往设置');
  await expect.poll(() => hostApp.calledMethods).toContain('openSettings');
  permission = 'granted';
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByRole('button', { name: '王芳' }).waitFor();
  await hostApp.call('systemBack');
  expect(await closing).toBeNull();
});

test('the list of a roll call stays open until the host app closes it', async () => {
  const { page } = hostApp;
  const closing = hostApp.call('openRoute', { name: '/HistoryMeetSignInList' });
  await onPage(page, '/HistoryMeetSignInList');
  await hostApp.call('initSigninMemberList', { signinid: '', isLive: '0', signInDidEnd: '1', confid: '1' });
  await page.getByText('暂无人员签到').waitFor();
  await press(page, '返回');
  await expect.poll(() => hostApp.calledMethods).toContain('signInListBack');
  await hostApp.call('systemBack');
  expect(await closing).toBeNull();
  expect(hostApp.calledMethods).not.toContain('android/back/desktop');
});

test("a whiteboard has the host app's toolbar, or that of the application if the host app has none", async () => {
  const { page, handlers } = hostApp;
  hostApp.calledMethods.length = 0;
  await join(page);
  await inRoom(page);
  const share = async () => {
    await press(page, '共享');
    await press(page, '白板');
    await press(page, '创建');
    await page.locator('iframe[aria-busy=false]').waitFor();
  };
  const stop = page.getByRole('button', { name: '停止共享' });
  await share();
  const address = page.url();
  const board = page.frameLocator('iframe').locator('canvas').first();
  await board.evaluate((canvas) => {
    canvas.ownerDocument.addEventListener('click', () => window.top!.location.replace('about:blank'));
  });
  await board.click({ force: true });
  await press(page, '停止共享');
  await press(page, '停止');
  await closed(page, '/ShareWhiteboardPage');
  expect(page.url(), 'the whiteboard page has navigated the whole window').toBe(address);

  Object.assign(handlers.application!, { gotoShare() {} });
  await share();
  expect(await stop.count()).toBe(0);
  await hostApp.call('endShare');
  await press(page, '停止');
  await closed(page, '/ShareWhiteboardPage');
  expect(hostApp.calledMethods.filter((method) => method === 'endShare')).toHaveLength(2);
});

test('accepting an invitation to a meeting of the host app ends the running meeting', async () => {
  const { page, handlers } = hostApp;
  const li = await Person.signIn(app, 2);
  await li.join('10000001');
  const names = async () => (await li.members()).map(({ username }) => username);
  expect(await names()).toContain('张三');

  const given: string[] = [];
  Object.assign(handlers.application!, { joinmeeting: (record: string) => void given.push(record) });
  await hostApp.call('invitePush', { confid: '20000001', createuname: '李四' });
  await press(page, '接听');
  await press(page, '稍后');
  await expect.poll(() => given.length).toBe(1);
  await expect.poll(names).not.toContain('张三');
  expect(JSON.parse(given[0]!)).toMatchObject({ confid: '20000001', username: '张三' });
  await closed(page, '/InMeeting');

  await hostApp.call('answerInvite', { meetingId: '10000002' });
  await inRoom(page, '1000-0002');
});

test('joins the meeting in the application if the host app rejects it', async () => {
  const { page, handlers } = hostApp;
  Reflect.deleteProperty(handlers.application!, 'joinmeeting');
  const meeting = { confid: '10000001', confidtype: '1' };
  await app.dev('reply', { path: '/mtc/v1/conferences', body: { result: 0, data: [meeting] } });
  await app.dev('reply', { path: '/mtc/v1/memberincomings', body: { result: 0, zoomkey: 'key' } });
  await hostApp.call('invitePush', { confid: '10000001', createuname: '李四' });
  await press(page, '接听');
  await inRoom(page);
  expect(hostApp.calledMethods.filter((method) => method === 'joinmeeting')).toHaveLength(2);
});
