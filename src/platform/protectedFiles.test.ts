import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { userDefault } from '../core/UserDefault';
import { hostChannel } from '../host/channels';
import { avatarUrl, recordingUrl, syncCookies } from './protectedFiles';

const page = { cookie: '' };
vi.stubGlobal('document', page);
vi.stubGlobal('location', { origin: 'https://here.example' });
afterAll(() => vi.unstubAllGlobals());
beforeEach(() => {
  page.cookie = '';
  userDefault.open(memoryStore());
  userDefault.sessionid.value = 'token';
});

test.each([
  ['', '/records/1/a b.mp4', 'https://here.example/stm/v1/records/1/a%20b.mp4'],
  ['https://media.example', '/1.mp4', 'https://media.example/stm/v1/1.mp4'],
  ['', '/../../cc/v1/conferences', undefined],
  ['', 'x/1.mp4', undefined],
  ['', undefined, undefined],
])('for the media server "%s" and the path %s, the URL of a recording is %s', (server, filepath, address) => {
  AppConfig.media = server;
  expect(recordingUrl(filepath)).toBe(address);
  expect(page.cookie.includes('token')).toBe(Boolean(address && !server));
  AppConfig.media = '';
});

test.each([
  ['/stm/v1', () => recordingUrl('/1.mp4')],
  ['/stg/v1/avatars', () => avatarUrl('1.png')],
])('sets a cookie for %s only, and deletes it when the user signs out', (path, ask) => {
  const cookies: string[] = [];
  vi.stubGlobal('document', {
    set cookie(set: string) {
      cookies.push(set);
    },
  });
  const stop = syncCookies();
  ask();
  expect(cookies).toEqual([`sessionid=token; path=${path}; secure; samesite=strict`]);
  userDefault.sessionid.value = undefined;
  expect(cookies).toContain(`sessionid=; path=${path}; secure; samesite=strict; max-age=0`);
  stop();
  vi.stubGlobal('document', page);
});

test('waits for the cookie that the host app sets for another origin before loading an avatar', async () => {
  AppConfig.web = 'https://web.example';
  const set = vi.spyOn(hostChannel('cookies'), 'call').mockResolvedValue(undefined);
  const stop = syncCookies();
  const address = 'https://web.example/stg/v1/avatars';
  const cookie = 'path=/stg/v1/avatars; secure; samesite=none';
  expect(set.mock.calls).toEqual([
    // also for this origin, because the host app needs the token for requests of its own
    [
      'set',
      {
        address: 'https://here.example/stm/v1',
        cookie: 'sessionid=token; path=/stm/v1; secure; samesite=strict',
      },
    ],
    ['set', { address, cookie: `sessionid=token; ${cookie}` }],
  ]);
  expect(avatarUrl('1.png')).toBeUndefined();
  await expect.poll(() => avatarUrl('1.png')).toBe(`${address}/1.png`);
  userDefault.sessionid.value = undefined;
  expect(set).toHaveBeenLastCalledWith('set', { address, cookie: `sessionid=; ${cookie}; max-age=0` });
  expect(page.cookie).not.toContain('token');
  stop();
  AppConfig.web = '';
});
