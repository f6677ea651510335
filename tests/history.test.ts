import { readFile } from 'node:fs/promises';
import type { Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { durationTransform } from '../src/core/durations';
import { useApp } from './support/app';
import { readSpreadsheet } from './support/spreadsheets';
import { control, focused, keys, onPage, open, press, top } from './support/steps';

const app = useApp();

async function search(page: Page, text: string) {
  await top(page).getByRole('textbox').fill(text);
  await keys(page, 'Enter');
}
/** The themes of the found meetings. */
const themes = (page: Page) =>
  top(page)
    .getByRole('listitem')
    .evaluateAll((rows) => rows.map((row) => (row.textContent ?? '').replace(/^(\d\d:\d\d)+|（\d+）$/g, '')));

test('finds past meetings by theme, host and number', async () => {
  const page = await app.signIn(1);
  await press(page, '历史会议');
  await press(page, '搜索');
  await search(page, '发布会');
  await onPage(page, '/SearchHistoryHome');
  await expect.poll(() => themes(page)).toEqual(['新品发布会']);
  expect(await top(page).locator('mark').allTextContents()).toEqual(['发布会']);

  await search(page, '李四');
  await page.getByText('暂无符合要求的搜索结果').waitFor();
  await press(page, '主持人');
  await control(page, /版本发布复盘$/).waitFor();
  await press(page, '会议号');
  await page.getByText('暂无符合要求的搜索结果').waitFor();
  await search(page, '3100-0017');
  await expect.poll(() => themes(page)).toEqual(['产品需求评审']);
});

test('shows why the list failed to load, and loads it again', async () => {
  const page = await app.signIn(1);
  const path = '/psc/v1/query/meeting/history';
  await app.dev('reply', { path, body: { result: 500, msg: '历史服务繁忙' } });
  await press(page, '历史会议');
  await page.getByText('历史服务繁忙').waitFor();
  await press(page, '重新加载');
  await press(page, /产品需求评审$/);
  await control(page, /人.*查看/).waitFor();
});

test('lists both past meetings if the service gives them the same uuid', async () => {
  const page = await app.signIn(1);
  const run = { uuid: '1', confid: '10000001', theme: '晨会', end_time: 0 };
  const data = [1767312000, 1767225600].map((start_time) => ({ ...run, start_time }));
  await app.dev('reply', { path: '/psc/v1/query/meeting/history', body: { result: 0, totalpages: 1, data } });
  await press(page, '历史会议');
  await expect.poll(() => control(page, /晨会/).count()).toBe(2);
});

test('updates the list when the user returns to the application', async () => {
  const page = await app.signIn(1);
  await press(page, '历史会议');
  await control(page, /产品需求评审$/).waitFor();
  const data = [{ uuid: '1', theme: '晨会' }];
  await app.dev('reply', { path: '/psc/v1/query/meeting/history', body: { result: 0, totalpages: 1, data } });
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await control(page, /晨会$/).waitFor();
});

test("shows 未知 for a meeting whose start isn't a possible date", async () => {
  const page = await app.signIn(1);
  await open(page, '/HistoryDetail', { uuid: '1', theme: '晨会', start_time: 1e20, end_time: 5 });
  await expect.poll(() => top(page).getByText('未知', { exact: true }).count()).toBe(3);
});

/** Exports the attendees and reads the file. */
async function exported(page: Page, kind: string) {
  await press(page, '导出');
  const coming = page.waitForEvent('download');
  await press(page, kind);
  const download = await coming;
  await press(page, '我知道了');
  const [head, ...rows] = readSpreadsheet(await readFile(await download.path()));
  return { name: download.suggestedFilename(), head, rows, names: rows.map(([name]) => name) };
}

test('exports the attendees as a spreadsheet, with all visits or one row for each person', async () => {
  const page = await app.signIn(1);
  await press(page, '历史会议');
  await press(page, /产品需求评审$/);
  await press(page, /查看/);
  await press(page, '排序');
  await press(page, '参会人名称');

  const all = await exported(page, '导出');
  expect(all.name).toMatch(/^联系人名单\d+\.xlsx$/);
  expect(all.head).toEqual(['参会人', '入会时间', '离会时间', '在会时长']);
  expect(all.names[0]).toBe('=1+1');
  expect(all.names).toEqual([...all.names].sort());
  expect(all.rows.find(([name]) => name === '没有离会时间')?.slice(2)).toEqual(['未知', '未知']);

  const once = await exported(page, '去重导出');
  expect(once.name).toMatch(/^去重联系人名单/);
  expect(new Set(once.names)).toEqual(new Set(all.names));
  expect(once.names.length).toBeLessThan(all.names.length);
  expect(once.names.filter((name) => name === '王芳')).toHaveLength(2);
});

test('plays a recording with a remote control, and removes its cookie when the sign-in ends', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  const playbackTime = () => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime);
  const mediaCookies = () => page.context().cookies(`${app.url}/stm/v1/`);
  await open(page, '/HistoryMeetRecordList');
  await expect.poll(() => focused(page)).toMatch(/^产品需求评审/);
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toMatch(/^音频/);
  expect(await mediaCookies()).toEqual([]);
  const reply = page.waitForResponse(/\/stm\/v1\/.*mp4/);
  await keys(page, 'ArrowDown', 'ArrowDown', 'Enter');
  expect((await reply).status()).toBe(206);
  expect(await page.context().cookies(`${app.url}/cc/v1/`)).toEqual([]);

  await expect.poll(() => focused(page)).toBe('播放');
  await keys(page, 'Enter');
  await expect.poll(playbackTime).toBeGreaterThan(0);
  await expect.poll(() => focused(page)).toBe('暂停');
  await keys(page, 'Enter', 'ArrowUp', ...Array(20).fill('ArrowRight'));
  await expect.poll(playbackTime).toBeGreaterThan(20);
  await page.evaluate(() => {
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await control(page, '播放').waitFor();
  const remainingTime = () =>
    page.locator('video').evaluate((video: HTMLVideoElement) => video.duration - video.currentTime);
  await page.getByText(durationTransform(await remainingTime()), { exact: true }).waitFor();
  await press(page, '全屏');
  await keys(page, 'Escape');
  await control(page, '播放').waitFor();

  await page.evaluate(() => window.host?.call('pushTokenExpired'));
  await keys(page, 'Escape', 'Escape', 'Escape');
  await press(page, '确定');
  await expect.poll(mediaCookies).toEqual([]);
});

test('loads a failed or stalled recording again, and pauses it when another recording or a call begins', async () => {
  const page = await app.signIn(1);
  await open(page, '/HistoryMeetRecordList');
  await press(page, /^产品需求评审 /);
  // the first request gets no response, the second one fails, the third one returns half of the file
  const half = { range: 'bytes=0-99999' };
  await page.clock.install();
  const responses = [
    () => {},
    (route: Route) => route.abort(),
    (route: Route) => route.continue({ headers: { ...route.request().headers(), ...half } }),
    (route: Route) => route.fulfill({ status: 500 }),
  ];
  await page.route('**/stm/v1/**', (route) => responses.shift()!(route), { times: responses.length });
  await control(page, /^音频/).first().click();
  await expect.poll(() => responses.length).toBe(3);
  await page.clock.fastForward(10_000);
  await press(page, '加载失败，重新加载');
  const audio = page.locator('audio').first();
  await audio.evaluate((one: HTMLAudioElement) => Object.assign(one, { currentTime: 15 }).currentTime);
  await press(page, '加载失败，重新加载');
  await press(page, '播放');
  await control(page, '暂停').waitFor();
  expect(await audio.evaluate((one: HTMLAudioElement) => one.currentTime)).toBeGreaterThanOrEqual(15);
  await control(page, /^音频/).nth(1).click();
  await press(page, '播放');
  await control(page, '播放').waitFor();
  const playing = () =>
    page.locator('audio').evaluateAll((all) => all.map((audio) => !(audio as HTMLAudioElement).paused));
  await expect.poll(playing).toEqual([false, true]);
  await page.evaluate(() => window.host?.call('invitePush', { confid: '10000001' }));
  await onPage(page, '/InvitedJoinMeeting');
  expect(await playing()).toEqual([false, false]);
});
