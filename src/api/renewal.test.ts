import { afterEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { keepSignedIn, updateSession } from './renewal';

afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

/** Signs in with a token that expires at 09:00, `left` milliseconds from now. By default, renewals are valid for a minute. */
function signIn(left: number, activitytimeout: unknown = 60) {
  AppConfig.api = 'http://localhost';
  const renewed = { result: 0, data: [{ token: 'new', activitytimeout }] };
  const fetch = vi.fn(async () => Response.json(renewed));
  vi.stubGlobal('fetch', fetch);
  const time = new TestTime(Date.parse('2026-03-05T01:00:00Z') - left);
  userDefault.open(memoryStore());
  userDefault.userExpireat.value = '2026-03-05 09:00:00';
  return { fetch, time };
}

test.each([
  [49, 0],
  [48, 1],
])('%i ms before the sign-in token expires, three simultaneous calls send %i renewals', (left, renewals) => {
  const { fetch } = signIn(left);
  for (let call = 0; call < 3; call++) void updateSession();
  expect(fetch).toHaveBeenCalledTimes(renewals);
});

test.each([
  [60, '2026-03-05 09:01:00'],
  ['60', '2026-03-05 09:01:00'],
  [null, ''],
])(
  'stores the new token and its expiry without a delay if it is valid for %s seconds',
  async (seconds, expiry) => {
    signIn(0, seconds);
    await updateSession();
    expect([userDefault.sessionid.value, userDefault.userExpireat.value]).toEqual(['new', expiry]);
  },
);

test('renews the sign-in token each time it expires, until the signal is aborted', async () => {
  const { fetch, time } = signIn(30_000);
  const page = new AbortController();
  void keepSignedIn(page.signal);
  for (const renewals of [0, 1, 2]) {
    await time.advance(29_000);
    expect(fetch).toHaveBeenCalledTimes(renewals);
    await time.advance(31_000);
  }
  page.abort();
  expect(time.waiting).toBe(0);
});
