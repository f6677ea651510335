import { afterEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../tests/support/client';
import { AppConfig } from '../core/AppConfig';
import { TestTime } from '../core/TestTime';
import { userDefault } from '../core/UserDefault';
import { loadProfile } from './account';
import { WRITE_RESULT_DELAY_MS } from './operation';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a name that was changed on another device', { username: '李四', activitytimeout: '2099' }, '李四'],
  ['nothing if the service returns empty fields', { username: '', utel: '' }, '张三'],
])('loading the profile saves %s', async (_, profile, username) => {
  const time = new TestTime();
  AppConfig.api = 'https://api.example';
  userDefault.open(memoryStore());
  userDefault.saveLoginInfo({ id: 7, utel: '138', username: '张三', token: 'tok', activitytimeout: '2027' });
  const body = JSON.stringify({ result: 0, data: [{ id: 7, ...profile }] });
  vi.stubGlobal('fetch', async () => ({ status: 200, text: async () => body }));
  void loadProfile();
  await time.advance(WRITE_RESULT_DELAY_MS);
  const { userName, userTel, userExpireat } = userDefault;
  expect([userName.value, userTel.value, userExpireat.value]).toEqual([username, '138', '2027']);
});
