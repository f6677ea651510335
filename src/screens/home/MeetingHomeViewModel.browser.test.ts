import { afterAll, beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { AppConfig } from '../../core/AppConfig';
import { userDefault } from '../../core/UserDefault';
import { MeetingHomeViewModel } from './MeetingHomeViewModel';

const LIST = '/cc/v1/reserve/list';
const { api } = AppConfig;
const page = (...uuids: string[]) => ({
  result: 0,
  data: [{ date: '2026-03-05', list: uuids.map((uuid) => ({ uuid, start_time: '2026-03-05 09:00:00' })) }],
});
/** Orders the service's next reply to a path. */
const reply = (body: object, { status = 200, delay = 0 } = {}) =>
  fetch(`${AppConfig.api}/dev/reply`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ method: 'GET', path: LIST, status, delay, body }),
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

test('a page that failed is asked for again, and an old answer never replaces a newer one', async () => {
  const model = new MeetingHomeViewModel(new AbortController().signal);
  const uuids = () => model.orders.value?.map(({ uuid }) => uuid).join(' ');
  await reply(page('a', 'b'));
  await model.reload();
  await reply({}, { status: 503 });
  await model.nextPage();
  expect(uuids()).toBe('a b');
  await reply(page('c'));
  await model.nextPage();
  expect(uuids()).toBe('a b c');

  await reply(page('old'), { delay: 200 });
  const late = model.nextPage();
  await reply(page('new'));
  await model.reload();
  await late;
  expect(uuids()).toBe('new');
  await model.nextPage();
  expect(model.hasMore.value).toBe(false);
});
