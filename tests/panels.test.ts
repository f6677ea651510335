/*
 * Opens panels over the running app in a browser and checks how they behave and what they hand
 * back. `open` returns an object whose `result` settles when the panel closes, either with a
 * choice such as `'quitShare'` or with `undefined` when there is nothing to return. A test
 * therefore keeps that object, acts on the page and then awaits `result`. Data from the host app
 * enters through `window.host.call`, and what the app reports back is read from
 * `window.host.calls`.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Person } from '../service/testing';
import { GroupAction } from '../src/api/records/meeting';
import { useApp } from './support/app';
import { closed, inRoom, keys, open, press } from './support/steps';

const app = useApp();

const panel = (page: Page) => page.getByRole('dialog');

test('on a phone, raises the hand with a reason, and closes a sheet that is dragged down', async () => {
  const li = await app.enter(2);
  const raising = await open(li, '/MeetingHomeMoreSet');
  await press(li, '举手');
  await li.getByPlaceholder('10个文字以内').fill('有问题');
  // The sheet and the dialog that asks for the reason both have a control named 举手, so the click
  // is scoped to the dialog.
  await li.getByRole('alertdialog').getByRole('button', { name: '举手' }).click();
  expect(await raising.result).toBeUndefined();

  const lowering = await open(li, '/MeetingHomeMoreSet');
  await press(li, '手放下');
  expect(await lowering.result).toBe('selfHandDown');

  const dragged = await open(li, '/MeetingHomeMoreSet');
  // Precision 0 accepts a difference below half a pixel, and polling gives the sheet time to come
  // to rest.
  const isAt = (top: number) =>
    expect.poll(async () => (await panel(li).boundingBox())?.y).toBeCloseTo(top, 0);
  await isAt(812 / 2);
  // the browser may scroll the sheet by itself, which doesn't close it
  await panel(li).evaluate(({ parentElement }) => parentElement!.scrollTo(0, 0));
  await isAt(812 / 2);
  // The wheel acts at the position of the mouse, so the mouse must first be over the sheet, whose
  // top edge is at 406.
  await li.mouse.move(180, 600);
  await li.mouse.wheel(0, 300);
  // Moved one to one, the wheel would leave the edge at 406 - 300 = 106. The expected 81.2 shows
  // that the sheet settles at its upper resting place by itself.
  await isAt(812 / 10);
  await li.mouse.wheel(0, -800);
  expect(await dragged.result).toBeUndefined();
  expect(await panel(li).count()).toBe(0);
});

test('on a phone, exchanges the layout with the host app', async () => {
  const page = await app.enter(3);
  const choosing = await open(page, '/MeetingLayout');
  const layout = { layoutType: '9', polling: '1', pollTime: '30' };
  // This must come before the choice: the report expected below carries `polling` and `pollTime`
  // from here unchanged, while `layoutType` goes from 9 to 6.
  await page.evaluate((given) => window.host?.call('initMeetingLayout', given), layout);
  await press(page, '六分屏');
  await press(page, '确定');
  await expect
    .poll(() => page.evaluate(() => window.host?.calls))
    .toContainEqual(
      expect.objectContaining({ method: 'changeMeetingLayout', arguments: { ...layout, layoutType: '6' } }),
    );
  // Confirming reported the layout through the host and left the panel open, so it still has to be
  // cancelled, which yields no result.
  await press(page, '取消');
  expect(await choosing.result).toBeUndefined();
});

test('on a pad, the gallery turns its pages in the chosen interval', async () => {
  await app.dev('crowd', { confid: '10000001', people: 5, cameras: 5, still: true });
  const page = await app.enter(3, { device: 'pad' });
  await press(page, '更多');
  await press(page, '会议布局');
  await press(page, /^会议巡检/);
  await page.getByLabel('设置时长').fill('30');
  await press(page, '确定');
  await closed(page, '/MeetingLayout');
  // The fake clock must be in place before the gallery is shown, or `fastForward` would not drive
  // the timer that turns its pages.
  await page.clock.install();
  await page.getByLabel('视频').click();
  await press(page, '画廊');
  const tiles = page.locator('[aria-hidden=false] > [data-together] > li');
  await expect.poll(() => tiles.count()).toBe(4);
  await page.clock.fastForward(30_000);
  // Five people and the user make six tiles: four on the first page and two on the next, reached
  // after the 30 seconds entered above.
  await expect.poll(() => tiles.count()).toBe(2);
});

test("returns the user's choice to the host app for its own meeting", async () => {
  const page = await app.signIn(3);
  const choosing = await open(page, '/MeetingShareAlert', { shareState: '1' });
  await press(page, '离开共享');
  expect(await choosing.result).toBe('quitShare');
  const inviting = await open(page, '/MeetinginviteAlert');
  await press(page, '电话邀请');
  expect(await inviting.result).toBe('phoneInvite');

  // the host app captures the screen itself, so the web view needn't support it
  await page.evaluate(() => Reflect.deleteProperty(MediaDevices.prototype, 'getDisplayMedia'));
  const starting = await open(page, '/MeetingShartStart');
  await press(page, '屏幕');
  expect(await starting.result).toEqual({ type: 'shareScreen' });
});

test('on a TV, the remote control is enough to choose a layout and end the meeting', async () => {
  const zhang = await app.enter(1, { device: 'tv' });
  const choosing = await open(zhang, '/MeetingLayout', { layoutType: '4', polling: '0', pollTime: '0' });
  await keys(zhang, 'ArrowRight', 'Enter', 'ArrowDown', 'Enter');
  await zhang.getByPlaceholder('输入10-100 (s)').waitFor();
  // The 9 is below the lower limit of 10, so Enter brings the error and the panel stays open for a
  // corrected value.
  await keys(zhang, 'ArrowDown', '9', 'ArrowUp', 'ArrowUp', 'ArrowUp', 'Enter');
  await zhang.getByText('设置分屏失败, 请确定巡检时长是否在10-100之间').waitFor();
  await zhang.getByLabel('设置时长').fill('90');
  await press(zhang, '确定');
  expect(await choosing.result).toEqual({ layoutType: '6', polling: '1', pollTime: '90' });

  const going = await open(zhang, '/EndMeeting');
  await keys(zhang, 'ArrowDown', 'ArrowDown', 'Enter');
  expect(await going.result).toBe('endingMeeting');
});

test('on a TV, a panel lies below the title of the page, and a click beside it closes it', async () => {
  const page = await app.signIn(1, { device: 'tv' });
  await open(page, '/CreateMeetingSet');
  await press(page, /^成员入会静音/);
  const place = async () => (await panel(page).boundingBox())!;
  await expect.poll(async () => (await place()).x).toBe(640);
  const title = (await page.getByRole('heading', { name: '会议设置' }).boundingBox())!;
  expect((await place()).y).toBeGreaterThan(title.y + title.height);
  // The panel starts below the title, so a point at the height of the title is outside it, even
  // though 1270 is to the right of the panel's left edge at 640.
  await page.mouse.click(1270, title.y);
  await panel(page).waitFor({ state: 'detached' });
});

test('a sheet follows changes of the meeting, and closes when the user joins a group', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await app.enter(2, { device: 'pad' });
  const moving = await open(li, '/MeetingHomeMoreSet');
  await host.groups('POST set', { state: GroupAction.createAndStart });
  await press(li, '加入分组讨论');
  expect(await moving.result).toBeUndefined();
  await inRoom(li, '讨论组1');

  await open(li, '/EndMeeting');
  // The first button has no text of its own, hence the empty entry.
  expect(await panel(li).getByRole('button').allTextContents()).toEqual(['', '离开会议']);
  await li.evaluate(() => window.host?.call('systemBack'));
});
