import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import { Person } from '../service/testing';
import { useApp } from './support/app';
import { closed, control, onPage, open, press } from './support/steps';

const app = useApp();

/** The whiteboard on which the user can draw. */
const board = (page: Page) => page.locator('iframe[aria-busy=false]');
const hasClosed = (page: Page) => closed(page, '/ShareWhiteboardPage');

async function shareBoard(page: Page, colour: string) {
  await press(page, '共享');
  await press(page, '白板');
  await press(page, colour);
  await press(page, '创建');
}

/** Draws a horizontal line. `height` is a fraction of the board's height. */
async function draw(page: Page, height: number) {
  const { x, y, width, height: whole } = (await board(page).boundingBox())!;
  await page.mouse.move(x + width * 0.3, y + whole * height);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.7, y + whole * height, { steps: 5 });
  await page.mouse.up();
}

/** Returns the heights at which the shared image has red lines. */
const redLines = (page: Page) =>
  page.evaluate(() => {
    const video = document.querySelector('video');
    if (!video?.videoWidth) return [];
    const { videoWidth: width, videoHeight: height } = video;
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.drawImage(video, 0, 0);
    return [0.2, 0.5, 0.8].filter((part) => {
      const { data } = context.getImageData(width / 2, height * part - 5, 1, 10);
      return data.some((value, at) => at % 4 === 0 && value > 150 && data[at + 1]! < 120);
    });
  });

test('all members see the drawings of the sharer, and draw as well while the sharer allows it', async () => {
  const [zhang, li, wang] = await Promise.all([
    app.enter(1, { device: 'pad' }),
    app.enter(2),
    app.enter(3, { device: 'tv' }),
  ]);
  await shareBoard(zhang, '黑色');
  await board(zhang).waitFor();
  await draw(zhang, 0.2);
  await expect.poll(() => redLines(li)).toEqual([0.2]);
  expect(await board(li).count()).toBe(0);

  const toggleDrawing = async () => {
    await press(zhang, '设置');
    await press(zhang, '观看者添加注释');
  };
  await press(zhang, '工具箱');
  await toggleDrawing();
  await Promise.all([board(li).waitFor(), board(wang).waitFor()]);
  // the whiteboard also works while another page covers it
  await open(zhang, '/MeetingChat', {});
  await Promise.all([draw(li, 0.5), draw(wang, 0.8)]);
  for (const page of [li, wang]) await expect.poll(() => redLines(page)).toEqual([0.2, 0.5, 0.8]);
  await zhang.evaluate(() => window.host?.call('systemBack'));

  await toggleDrawing();
  await board(li).waitFor({ state: 'detached' });
  await toggleDrawing();
  await board(li).waitFor();
  await press(li, '工具箱');
  await press(li, '擦除');
  await press(li, '清空');
  await expect.poll(() => redLines(wang)).toEqual([0.2, 0.8]);

  const [saved] = await Promise.all([zhang.waitForEvent('download'), press(zhang, '保存')]);
  expect(saved.suggestedFilename()).toMatch(/^白板\d+\.png$/);
  await zhang.evaluate(() => Object.assign(window.host!.permissions, { storage: 'denied' }));
  await press(zhang, '保存');
  await zhang.getByText('保存失败').waitFor();
  await press(zhang, '停止共享');
  await press(zhang, '停止');
  await hasClosed(zhang);
  await expect.poll(() => wang.locator('video').count()).toBe(0);
});

test('a whiteboard stays open and shared when the SFU restarts', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  await shareBoard(zhang, '黑色');
  await board(zhang).waitFor();
  await draw(zhang, 0.2);
  await expect.poll(() => redLines(li)).toEqual([0.2]);
  await app.dev('sfu', { restart: true });
  await expect.poll(() => redLines(li)).toEqual([]);
  await draw(zhang, 0.5);
  await expect.poll(() => redLines(li)).toEqual([0.2, 0.5]);
});

test('a whiteboard closes when another member shares, when the host ends it, and when the SFU rejects it', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const [li, wang] = await Promise.all([app.enter(2, { device: 'tv' }), app.enter(3)]);
  await shareBoard(li, '白色');
  await expect.poll(() => wang.locator('video').count()).toBe(1);
  await press(wang, '共享');
  await shareBoard(wang, '绿色');
  await press(wang, '继续共享');
  await hasClosed(li);
  await expect.poll(() => li.locator('video').count()).toBe(1);

  const sharer = (await host.members()).find((one) => one.share_status);
  await host.act('PUT trun-share', { mems: [{ memid: sharer?.memid }] });
  await hasClosed(wang);

  await app.dev('sfu', { method: 'produce' });
  await li.getByRole('img', { name: '王五的共享' }).waitFor({ state: 'detached' });
  await shareBoard(li, '白色');
  await li.getByText('共享屏幕失败').waitFor();
  await hasClosed(li);
});

test('each tap with the text tool starts a new text, also while another one is being written', async () => {
  const page = await app.enter(1);
  await shareBoard(page, '白色');
  await board(page).waitFor();
  for (const name of ['工具箱', '画笔', '文字']) await press(page, name);
  const { width, height } = (await board(page).boundingBox())!;
  const field = page.frameLocator('iframe').locator('textarea');
  for (const [text, at] of [
    ['一', 0.1],
    ['二', 0.8],
  ] as const) {
    await page.touchscreen.tap(width / 2, height * at);
    await field.waitFor();
    await page.keyboard.type(text);
    expect(await field.inputValue()).toBe(text);
  }
  // if the phone is rotated, the board adapts only when the text is finished
  await page.setViewportSize({ width: height, height: width });
  await page.keyboard.press('Enter');
  await expect
    .poll(async () => (await board(page).contentFrame().locator('main').boundingBox())!.height)
    .toBe(width);
});

test("the open toolbar doesn't cover the raised hands on a phone in landscape", async () => {
  const [page, li] = await Promise.all([app.enter(1), Person.signIn(app, 2)]);
  await page.setViewportSize({ width: 812, height: 375 });
  await shareBoard(page, '白色');
  await press(page, '工具箱');
  await li.join('10000001');
  await li.act('PUT participants/handsup', { is_handsup: 1 });
  await press(page, /^举手/);
  await onPage(page, '/MeetingMember');
});

test('a text stays visible above the on-screen keyboard, and is sent completely with its line breaks', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  await shareBoard(zhang, '白色');
  for (const name of ['工具箱', '设置', '观看者添加注释']) await press(zhang, name);
  await board(li).waitFor();
  for (const name of ['工具箱', '画笔', '文字']) await press(li, name);
  const { width, height, y } = (await board(li).boundingBox())!;
  await li.touchscreen.tap(width * 0.7, y + height * 0.95);
  const field = li.frameLocator('iframe').locator('textarea');
  await field.waitFor();
  await li.setViewportSize({ width: 375, height: 400 });
  const sentence = '今天的会议讨论了三个问题，下一次会议在星期五上午十点开始，请大家提前准备好自己的材料。';
  await li.keyboard.insertText(sentence);
  await expect
    .poll(async () => {
      const box = (await field.boundingBox())!;
      return box.y > 0 && box.y + box.height <= 400;
    })
    .toBe(true);
  expect(await board(li).boundingBox()).toMatchObject({ width, height });
  expect(await control(li, '麦克风').count()).toBe(0);

  const [sent] = await Promise.all([
    li.waitForRequest((request) => request.postData()?.includes('added') ?? false),
    li.keyboard.press('Enter'),
  ]);
  const { text, points } = JSON.parse(sent.postDataJSON().data).object;
  expect(text.split('\n').length).toBeGreaterThan(2);
  expect(text.replaceAll('\n', '')).toBe(sentence);
  for (const place of points.flat()) expect(place).toBeLessThanOrEqual(1.001);
});

/** A minimal whiteboard page, as another service could have it. */
const OTHER_BOARD = `<!doctype html><body style="margin: 0"><canvas style="width: 100vw; height: 100vh"></canvas><script>
  const canvas = document.querySelector('canvas');
  const memid = new URLSearchParams(location.hash.slice(3)).get('memid');
  Object.assign(canvas, { width: innerWidth, height: innerHeight });
  const paint = ({ colour, x, y }) => {
    const context = canvas.getContext('2d');
    context.fillStyle = colour;
    context.fillRect(x * innerWidth - 10, y * innerHeight - 10, 20, 20);
  };
  let colour;
  const mvWhiteBoard = {
    setBackgroundColor() {},
    setPaintColor(to) { colour = to; },
    setOptions() {},
    setDrawingTool() {},
    clear() { canvas.width = innerWidth; },
    changeObject: (text) => paint(JSON.parse(text)),
  };
  onmousedown = ({ clientX, clientY }) => {
    console.log('onMouseDown');
    const dot = { operation: 'added', memid, colour, x: clientX / innerWidth, y: clientY / innerHeight };
    paint(dot);
    webView.call('handleWhiteBoard', 5, JSON.stringify(dot));
  };
</script>`;

test("also works with a whiteboard page that isn't ours, if the host app injects the bridge script", async () => {
  const [zhang, li, wang] = await Promise.all([app.enter(1), app.enter(2), app.enter(3)]);
  for (const page of [zhang, li]) {
    await page.context().addInitScript({ path: join(inject('application'), 'board-bridge.js') });
    await page.route('**/mwbv/', (route) => route.fulfill({ contentType: 'text/html', body: OTHER_BOARD }));
  }
  const tap = async (page: Page, height: number) => {
    const { x, y, width, height: whole } = (await board(page).boundingBox())!;
    await page.mouse.click(x + width / 2, y + whole * height);
  };
  await shareBoard(zhang, '黑色');
  await board(zhang).waitFor();
  await tap(zhang, 0.2);
  await expect.poll(() => redLines(wang)).toEqual([0.2]);

  await zhang.frames()[1]!.evaluate(() => void setTimeout(() => location.reload()));
  await expect.poll(() => redLines(wang)).toEqual([]);
  for (const name of ['工具箱', '设置', '观看者添加注释']) await press(zhang, name);
  await board(li).waitFor();
  await tap(li, 0.5);
  await expect.poll(() => redLines(wang)).toEqual([0.5]);
});

test('on an old system, warns that a whiteboard may be slow before it is shared', async () => {
  const page = await app.enter(1, { query: { level: '25' } });
  const ask = async () => {
    await press(page, '共享');
    await press(page, '白板');
    await press(page, '创建');
    await page.getByText(/^推荐您使用Android/).waitFor();
  };
  await ask();
  await page.evaluate(() => window.host?.call('systemBack'));
  await ask();
  await press(page, '确定');
  await onPage(page, '/ShareWhiteboardPage');
});
