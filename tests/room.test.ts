/*
 * Plays meetings in the room itself, with users in real pages and others as a `Person` that talks
 * to the service without a page. What the service or another member does is triggered first, and
 * the test then polls the page until it has followed. Two helpers watch the video: `countVideos`
 * tells what the user can see, and `watchReceived` what the page has asked the server for.
 * Comparing them shows whether the page subscribes to more than it displays.
 */
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { Person } from '../service/testing';
import { GroupAction } from '../src/api/records/meeting';
import { useApp } from './support/app';
import {
  closed,
  control,
  focused,
  inRoom,
  isOn,
  join,
  keys,
  leave,
  onPage,
  press,
  top,
} from './support/steps';

const app = useApp();

/** Returns the number of visible videos. */
const countVideos = (page: Page) =>
  page.evaluate(
    () =>
      [...document.querySelectorAll('video')].filter((video) => {
        // A video counts if it has a width, reaches more than a pixel into the window from either
        // side, has loaded far enough to know its own size, and isn't transparent. This leaves out
        // videos on gallery pages beside the window. The vertical position isn't looked at.
        const { left, right, width } = video.getBoundingClientRect();
        return (
          width &&
          right > 1 &&
          left < innerWidth - 1 &&
          video.videoWidth &&
          getComputedStyle(video).opacity === '1'
        );
      }).length,
  );

/** Returns the `memid`s of the members whose cameras the page has subscribed to. The set is kept up to date. */
function watchReceived(page: Page) {
  const received = new Set<string>();
  // Playwright reports sockets that open after this call, so it has to run before the page joins a
  // meeting.
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const { method, data } = JSON.parse(String(payload));
      // Other messages pass over the same socket, some perhaps without `data`, and they must not
      // touch the set.
      if (data?.subscribeType !== 1) return;
      for (const memid of data.memlist) {
        // With this type, any method other than `subscribeProduce` counts as the end of a
        // subscription. As this is a set, subscribing twice to one member still counts once.
        if (method === 'subscribeProduce') received.add(memid);
        else received.delete(memid);
      }
    }),
  );
  return received;
}

test('two members switch their devices on and off, share, leave, and end the meeting', async () => {
  const [zhang, li] = await Promise.all([app.enter(1, { device: 'pad' }), app.enter(2)]);
  for (const name of ['麦克风', '摄像头']) {
    await press(zhang, name);
    await expect.poll(() => isOn(zhang, name)).toBe(true);
  }
  await expect.poll(() => countVideos(li)).toBe(1);
  await press(zhang, '摄像头');
  await expect.poll(() => countVideos(li)).toBe(0);

  await press(zhang, '共享');
  await press(zhang, /屏幕/);
  await li.getByRole('img', { name: '张三的共享' }).waitFor();
  await expect.poll(() => countVideos(li)).toBe(1);
  const call = { createuname: '王五', confid: '10000002' };
  await zhang.evaluate((pushed) => window.host!.call('invitePush', pushed), call);
  await zhang.getByText('来电人已隐藏').waitFor();
  // `count` doesn't wait, so the check is meaningful only once the notice is known to be shown.
  // While 张三 shares the screen, it must not name the caller.
  expect(await zhang.getByText('王五').count()).toBe(0);
  await press(zhang, '拒绝');
  await press(li, '共享');
  await press(li, '离开共享');
  // 李四 leaves the share for himself only: it goes on, and he can return to it below.
  await expect.poll(() => countVideos(li)).toBe(0);
  await press(li, '共享');
  await press(li, '回到共享');
  await expect.poll(() => countVideos(li)).toBe(1);
  await press(zhang, '共享');
  await press(zhang, '停止');
  await expect.poll(() => countVideos(li)).toBe(0);

  await leave(li);
  await join(li);
  await inRoom(li);
  await press(zhang, '离开');
  await press(zhang, '结束会议');
  await li.getByText('会议已结束').waitFor();
});

test('receives only the videos of the current page of the gallery', async () => {
  await app.dev('crowd', { confid: '10000001', people: 30, cameras: 30 });
  const page = await app.signIn(3);
  const received = watchReceived(page);
  await join(page);
  // Both numbers are compared in one poll, so a video that is subscribed but not visible fails the
  // test as much as one that is missing.
  const expectVideos = (count: number) =>
    expect.poll(async () => [received.size, await countVideos(page)]).toEqual([count, count]);
  await expectVideos(1);
  await page.getByLabel('视频').click();
  // Pressing 画廊 again turns to its next page. Going from there to 发言者 must bring the subscriptions
  // down from four to one, not just hide the tiles.
  for (const [turn, tiles] of [
    ['画廊', 3], // the fourth tile is the user's, whose camera is off
    ['画廊', 4],
    ['发言者', 1],
  ] as const) {
    await press(page, turn);
    await expectVideos(tiles);
  }
});

test('on a pad, the room uses the left half beside a panel and keeps its videos', async () => {
  await app.dev('crowd', { confid: '10000001', people: 5, cameras: 5, still: true });
  const page = await app.signIn(3, { device: 'pad' });
  const received = watchReceived(page);
  await join(page);
  await page.getByLabel('工具栏').press('ArrowRight');
  await expect.poll(async () => [received.size, await countVideos(page)]).toEqual([3, 3]);
  // The spy still deletes, and it starts after the count has settled, so it records just the
  // subscriptions that end once the panel opens.
  const removed = vi.spyOn(received, 'delete');
  await press(page, '参会人');
  await onPage(page, '/MeetingMember');
  const right = (selector: string) =>
    page
      .locator(selector)
      .evaluateAll((all) => Math.max(...all.map((one) => one.getBoundingClientRect().right)));
  // Half of the width of 1112 is 556, and no button or video of the room may reach beyond it.
  await expect.poll(() => right('[data-page="/InMeeting"] :is(button, video)')).toBeLessThanOrEqual(1112 / 2);
  // Three visible videos alone could also mean that they were dropped and subscribed again. The
  // empty list of calls rules that out.
  expect([removed.mock.calls, await countVideos(page)]).toEqual([[], 3]);
});

test("the user accepts the host's request for the microphone, even if it is already on, and declines the one for the camera", async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await app.enter(2, { device: 'pad' });
  await host.act('POST cloud-recording', { action: 1 });
  await press(li, '继续参会');

  // The member id exists only after 李四 has joined, so this can't move above `enter`.
  const mems = [{ memid: (await host.member('李四')).memid }];
  const ask = () => host.act('PUT mute', { mute: 0, mems });
  await ask();
  await li.getByRole('alertdialog').getByRole('button', { name: '解除静音' }).waitFor();
  // Asks again while the first question is still open. It must not leave a second one behind,
  // which the last check of this test would notice.
  await ask();
  // The question covers the microphone, and a click by Playwright would wait for it to be
  // uncovered. Clicking inside the page turns the microphone on behind the question.
  await li.evaluate(() => document.querySelector<HTMLElement>('[aria-label="麦克风"]')?.click());
  await expect.poll(() => li.locator('[aria-label="麦克风"]').getAttribute('aria-pressed')).toBe('true');
  // The microphone is already on, so accepting must leave it on rather than switch it over.
  await li.getByRole('button', { name: '解除静音' }).click();
  await host.act('PUT video', { video_off: 0, mems });
  await press(li, '保持关闭');
  // fails if another question covers the room
  expect(await isOn(li, '麦克风')).toBe(true);
});

test('joins a group and returns with the buttons of the notices', async () => {
  const host = await Person.signIn(app, 1);
  await host.join('10000001');
  const li = await app.enter(2, { device: 'pad' });
  await host.groups('POST set', { state: GroupAction.createAndStart });
  await li.getByText('分组讨论已开始').waitFor();
  await press(li, '加入');
  await inRoom(li, '讨论组1');
  await host.groups('POST set', { state: GroupAction.end });
  await li.getByText('主持人已结束了分组讨论').waitFor();
  await press(li, '返回');
  // Without a name, `inRoom` is used for the main meeting, here and after rejoining above.
  await inRoom(li);
});

/**
 * Returns the pairs of controls and names that overlap. The button 工具栏 is left out, because it is behind all of them.
 */
const overlaps = (page: Page) =>
  top(page).evaluate((scope) => {
    // Takes the visible label where there is no `aria-label`. Elements that aren't rendered have
    // an empty box, which can't overlap anything.
    const shown = [...scope.querySelectorAll('button:not([aria-label=工具栏]), [data-size] p')].map(
      (one) => ({
        name: one.ariaLabel ?? one.textContent,
        box: one.getBoundingClientRect(),
      }),
    );
    // Compares each element with those after it, so a pair is reported once. The overlap is the
    // smaller end minus the larger start: 0–100 and 90–190 share 10. It must exceed one pixel in
    // both directions, so boxes that merely touch aren't reported.
    return shown.flatMap((one, at) =>
      shown
        .slice(at + 1)
        .filter(
          ({ box }) =>
            Math.min(box.right, one.box.right) - Math.max(box.left, one.box.left) > 1 &&
            Math.min(box.bottom, one.box.bottom) - Math.max(box.top, one.box.top) > 1,
        )
        .map((other) => `${one.name} and ${other.name}`),
    );
  });

test.each(['phone', 'tv'] as const)('on a %s, no controls of the room overlap', async (device) => {
  const page = await app.enter(1, { device });
  await press(page, '更多');
  await press(page, '倒计时');
  await press(page, '开始');
  await closed(page, '/CreateCountDown');
  const li = await Person.signIn(app, 2);
  await li.join('10000001');
  await li.act('PUT participants/handsup', { is_handsup: 1 });
  await app.dev('crowd', { confid: '10000001', people: 9, cameras: 9, waiting: 1, still: true });
  if (device === 'tv') for (const name of ['更多', '会议布局', '九分屏', '确定']) await press(page, name);
  await page.getByLabel('视频', { exact: true }).press('ArrowRight');
  await press(page, '更多');
  await press(page, '创建分组');
  await press(page, '创建');
  await onPage(page, '/MeetingGroup');
  // The panel of the groups has to go first, since the room behind it is what gets measured.
  await keys(page, 'Escape');
  // The check for overlaps would pass easily in a room whose notices haven't appeared yet.
  for (const name of [/倒计时/, /会议分组/, /举手/, '准入']) await control(page, name).waitFor();
  // Read once before the loop, because the loop itself changes the size. The second round swaps
  // the two sides.
  const { width, height } = page.viewportSize()!;
  for (const size of [
    { width, height },
    { width: height, height: width },
  ]) {
    await page.setViewportSize(size);
    // Sent anew for each size, since the card of the previous message may be gone by then.
    await li.act('POST chat', { msg_to_type: 1, receiver: '', content: { msg: '好' } });
    // the chat card is shown for 5 s
    const state = async () => [await overlaps(page), await control(page, /发送给/).count()];
    // Both must hold at the same moment: a room without overlaps counts only while the chat card
    // is in it.
    await expect.poll(state).toEqual([[], 1]);
  }
});

test('on a TV, the whole room can be used with a remote control', async () => {
  const page = await app.enter(4, { device: 'tv' });
  await expect.poll(() => focused(page)).toBe('工具栏');
  await keys(page, 'ArrowDown');
  // ArrowRight at the end of each round moves the focus on, so that after the loop it is on 共享,
  // which the next Enter opens.
  for (const name of ['麦克风', '摄像头']) {
    expect(await focused(page)).toBe(name);
    await keys(page, 'Enter');
    await expect.poll(() => isOn(page, name)).toBe(true);
    await keys(page, 'ArrowRight');
  }
  await keys(page, 'Enter');
  await expect.poll(() => focused(page)).toBe('关闭');
  await keys(page, 'ArrowDown', 'Enter');
  await expect.poll(() => isOn(page, '共享')).toBe(true);
  // Closing the panel must give the focus back to the button that opened it, or the remote control
  // would be lost.
  await expect.poll(() => focused(page)).toBe('共享');
  await keys(page, 'Enter');
  await control(page, '停止').waitFor();
  await keys(page, 'Enter');
  await expect.poll(() => isOn(page, '共享')).toBe(false);
  await expect.poll(() => focused(page)).toBe('共享');
  await page.getByLabel('视频').waitFor();

  await keys(page, 'ArrowUp', 'ArrowRight');
  await page.getByRole('listitem').first().waitFor();
  await keys(page, 'Enter');
  // Enter on the video area hides the controls, and the same key has to bring them back below,
  // even with a chat card on the screen.
  await control(page, '麦克风').waitFor({ state: 'detached' });
  const li = await Person.signIn(app, 2);
  await li.join('10000001');
  await li.act('POST chat', { msg_to_type: 1, receiver: '', content: { msg: '开始吧' } });
  await control(page, /开始吧/).waitFor();
  await keys(page, 'Enter');
  await control(page, '麦克风').waitFor();
  await keys(page, 'ArrowDown');
  expect(await focused(page)).toBe('麦克风');
  await keys(page, 'ArrowUp', 'ArrowUp');
  expect(await focused(page)).toBe('离开');
  li.socket.close();
  await keys(page, 'Enter');
  await control(page, '离开会议').waitFor();
  await keys(page, 'ArrowDown', 'Enter');
  await closed(page, '/InMeeting');
});

// The second case is a success with an empty list, so the page can't rely on an error code to
// notice that the members are missing.
test.each([
  ['rejects the request for the members', { result: 303404, msg: '会议未开始' }],
  ['returns no members', { result: 0, data: [{ mem_seq: null, memlist: [] }] }],
])('shows the members if the service first %s', async (_, body) => {
  // Has to be set before `enter`, so that the page meets this reply when it first asks for the
  // members.
  await app.dev('reply', { method: 'GET', path: '/participants', body });
  const li = await app.enter(2);
  const wang = await Person.signIn(app, 3);
  await wang.join('10000001');
  // 王五 joins after the bad reply, and 李四 must appear as well, so adding just the newcomer isn't
  // enough. A name may occur in several places or be out of sight, hence `first` and `attached`.
  for (const name of ['李四', '王五']) await li.getByText(name).first().waitFor({ state: 'attached' });
});
