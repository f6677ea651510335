import { afterAll, beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { currentNetType } from '../../core/network';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import { MeetingHomeViewModel } from './MeetingHomeViewModel';

const LIST = '/cc/v1/reserve/list';
const RUNNING = '/cc/v1/conferences/participants/runing-conf';
const { api } = AppConfig;
const page = (...uuids: string[]) => ({
  result: 0,
  data: [{ date: '2026-03-05', list: uuids.map((uuid) => ({ uuid, start_time: '2026-03-05 09:00:00' })) }],
});
/** Sets the service's response to the next request for `path`. */
const reply = (body: object, { status = 200, path = LIST } = {}) =>
  fetch(`${AppConfig.api}/dev/reply`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ method: 'GET', path, status, body }),
  });

beforeAll(async () => {
  AppConfig.api = await commands.startService();
  userDefault.open(sessionStorage);
  userDefault.saveLoginInfo(await (await fetch(`${AppConfig.api}/dev/user?as=2`)).json());
});
afterAll(async () => {
  await commands.stopService(AppConfig.api);
  AppConfig.api = api;
});

test('loads the next page of scheduled meetings again after a failure', async () => {
  const model = new MeetingHomeViewModel(new AbortController().signal);
  const { orders } = model;
  const uuids = () => orders.rows.value.map(({ uuid }) => uuid).join(' ');
  await reply({}, { status: 503 });
  expect(await model.reload()).toBe(false);
  expect(orders.page.value).toBe(0);
  await reply(page('a', 'b'));
  await model.reload();
  await reply({}, { status: 503 });
  await orders.nextPage();
  expect(uuids()).toBe('a b');
  await reply(page('b', 'c'));
  await orders.nextPage();
  expect(uuids()).toBe('a b c');
  await orders.nextPage();
  expect(orders.hasMore.value).toBe(false);
});

test.each([LIST, RUNNING])(
  'repeats a failed request to %s after 3 s, and reloads every minute',
  async (path) => {
    const time = new TestTime(new Date(2026, 2, 5, 23, 59, 30).getTime());
    const abortController = new AbortController();
    navigation.show('/bottomTabbar', () => null);
    const model = new MeetingHomeViewModel(abortController.signal);
    const { orders, runningMeetingList } = model;
    await reply({}, { status: 503, path });
    model.startReloading();
    await expect
      .poll(() => runningMeetingList.value && (orders.page.value || orders.failure.value))
      .toBeTruthy();
    const before = [runningMeetingList.value, orders.rows.value];
    await time.advance(3000);
    // waits for both responses, because an open request would time out within the next minute, and be repeated
    await expect
      .poll(() => runningMeetingList.value !== before[0] && orders.rows.value !== before[1])
      .toBe(true);
    expect([runningMeetingList.value?.length, orders.page.value]).toEqual([expect.any(Number), 1]);
    await reply(page('b', 'c'));
    await time.advance(60_000);
    await expect.poll(() => orders.rows.value.length).toBe(2);
    abortController.abort();
    clock.use();
  },
);

test('loads the lists although the device reports no network', async () => {
  const time = new TestTime();
  const abortController = new AbortController();
  navigation.show('/bottomTabbar', () => null);
  currentNetType.value = 'NONE';
  const model = new MeetingHomeViewModel(abortController.signal);
  model.startReloading();
  await time.advance(3000);
  await expect.poll(() => model.orders.page.value).toBe(1);
  abortController.abort();
  clock.use();
});
