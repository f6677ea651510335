import { afterEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { session } from '../core/session';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { loadProfile, updateUserInfo } from './account';
import { WRITE_RESULT_DELAY_MS } from './operation';

afterEach(() => vi.unstubAllGlobals());

/** Signs in 张三. The service returns `profile` to every request. */
function signIn(profile: object) {
  const time = new TestTime();
  AppConfig.api = 'https://api.example';
  userDefault.open(memoryStore());
  userDefault.saveLoginInfo({ id: 7, utel: '138', username: '张三', token: 'tok', activitytimeout: '2027' });
  const body = JSON.stringify({ result: 0, data: [{ id: 7, ...profile }] });
  vi.stubGlobal('fetch', async () => ({ status: 200, text: async () => body }));
  return time;
}

test.each([
  ['a name that was changed on another device', { username: '李四', activitytimeout: '2099' }, '李四'],
  ['nothing if the service returns empty fields', { username: '', utel: '' }, '张三'],
])('loading the profile saves %s', async (_, profile, username) => {
  const time = signIn(profile);
  void loadProfile();
  await time.advance(WRITE_RESULT_DELAY_MS);
  const { userName, userTel, userExpireat } = userDefault;
  expect([userName.value, userTel.value, userExpireat.value]).toEqual([username, '138', '2027']);
});

test('the user stays signed in if the service rejects only the request for the profile', async () => {
  signIn({});
  const fetch = vi.fn(async () => ({ status: 401, text: async () => '{}' }));
  vi.stubGlobal('fetch', fetch);
  const { signal } = session;
  await loadProfile();
  expect([fetch.mock.calls.length, signal.aborted, userDefault.userName.value]).toEqual([1, false, '张三']);
});

test('keeps a saved name while the service returns the old one', async () => {
  const time = signIn({ username: '张三', company: '新公司' });
  void updateUserInfo({ username: '章三' });
  await time.advance(WRITE_RESULT_DELAY_MS);
  void loadProfile();
  await time.advance(WRITE_RESULT_DELAY_MS);
  expect([userDefault.userName.value, userDefault.userCompany.value]).toEqual(['章三', '新公司']);
});
