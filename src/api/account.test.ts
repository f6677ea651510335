import { afterEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { updateSession } from './account';

afterEach(() => {
  clock.use();
  vi.unstubAllGlobals();
});

/** Somebody whose session ends in so many milliseconds, and what is asked of a service that renews it. */
function endingIn(left: number) {
  AppConfig.api = 'http://localhost';
  const renewed = { result: 0, data: [{ token: 'new', activitytimeout: 60 }] };
  const fetch = vi.fn(async () => Response.json(renewed));
  vi.stubGlobal('fetch', fetch);
  new TestTime(Date.parse('2026-03-05T01:00:00Z') - left);
  userDefault.open(memoryStore());
  userDefault.userExpireat.value = '2026-03-05 09:00:00';
  return fetch;
}

test.each([
  [49, 0],
  [48, 1],
])('%i ms before the session ends it is renewed %i times, however many ask', (left, renewals) => {
  const fetch = endingIn(left);
  for (let asked = 0; asked < 3; asked++) void updateSession();
  expect(fetch).toHaveBeenCalledTimes(renewals);
});

test('a new token takes the place of the old one without a pause', async () => {
  endingIn(0);
  await updateSession();
  expect([userDefault.sessionid.value, userDefault.userExpireat.value]).toEqual([
    'new',
    '2026-03-05 09:01:00',
  ]);
});
