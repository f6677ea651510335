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

test.each([
  [49, 0],
  [48, 1],
])('%i ms before the session ends it is renewed %i times, however many ask', (left, renewals) => {
  AppConfig.api = 'http://localhost';
  const fetch = vi.fn(async () => ({ status: 200, text: async () => '{}' }));
  vi.stubGlobal('fetch', fetch);
  new TestTime(Date.parse('2026-03-05T01:00:00Z') - left);
  userDefault.open(memoryStore());
  userDefault.userExpireat.value = '2026-03-05 09:00:00';
  for (let asked = 0; asked < 3; asked++) void updateSession();
  expect(fetch).toHaveBeenCalledTimes(renewals);
});
