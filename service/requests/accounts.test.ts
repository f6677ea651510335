import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Service, startService } from '../Service';

let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const send = async (
  method: string,
  path: string,
  { token = '', body }: { token?: string; body?: object } = {},
) =>
  (
    await fetch(service.url + path, {
      method,
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: body && JSON.stringify(body),
    })
  ).json();

const askCode = async (utel: string) => {
  await send('POST', '/sso/v1/randomcodes', { body: { utel, validate: 'passed', sendtype: 'message' } });
  return (await send('GET', `/dev/sms?utel=${utel}`)).code;
};
const login = (query: string) => send('PUT', `/sso/v1/doLogin?device=app&actiontype=login&${query}`);

it('returns a token only after the password and the SMS code', async () => {
  const pwd = createHash('md5').update('meeting_1').digest('hex');
  expect(await login('name=13800000001&pwd=wrong')).toMatchObject({ result: 702501 });
  const first = await login(`name=13800000001&pwd=${pwd}`);
  expect(first).toMatchObject({ result: 0, data: [{ username: '张三', token: null }] });

  const code = await askCode('13800000001');
  const wrong = code === '0000' ? '0001' : '0000';
  expect(await login(`name=13800000001&randomcode=${wrong}`)).toMatchObject({ result: 702502 });
  const { data } = await login(`name=13800000001&randomcode=${code}`);
  expect(data[0]).toMatchObject({
    username: '张三',
    utel: '13800000001',
    activitytimeout: expect.any(String),
  });

  const { token } = data[0];
  const renewed = await send('PUT', `/sso/v1/auth/token/refresh/?device=app&token=${token}`, { token });
  expect(renewed.data[0]).toMatchObject({ token: expect.any(String), activitytimeout: 7 * 24 * 3600 });

  await send('PUT', `/sso/v1/auth/users/logout?satoken=${token}`, { token });
  expect(await send('GET', '/psc/v1/query/ability/info', { token })).toMatchObject({ result: 711200 });
  await send('POST', '/dev/reset', { body: {} });
  expect(await send('GET', '/psc/v1/query/ability/info', { token })).toMatchObject({ result: 711200 });
  expect(await send('GET', '/psc/v1/query/ability/info')).toMatchObject({ result: 401 });
});

it('closes an account only after the SMS code was verified', async () => {
  const utel = '13900000000';
  const code = await askCode(utel);
  const { data } = await send('PUT', `/sso/v1/doLogin?actiontype=register&name=${utel}&randomcode=${code}`);
  const { id, token } = data[0];
  await askCode(utel);
  const close = () => send('PUT', `/sso/v1/auth/users/status/${id}?fields=utel&status=D`, { token });
  expect(await close()).toMatchObject({ result: 702502 });

  const fresh = await askCode(utel);
  const filter = encodeURIComponent(JSON.stringify({ and: [{ utel }, { code: fresh }] }));
  expect((await send('GET', `/sso/v1/auth/randomcodes?filter=${filter}`, { token })).data).toHaveLength(1);
  expect(await close()).toMatchObject({ result: 0 });
  expect(await send('GET', '/psc/v1/query/ability/info', { token })).toMatchObject({ result: 711300 });
});

it('rejects all codes after ten wrong ones for any phone numbers', async () => {
  for (let tries = 0; tries < 10; tries++) {
    const name = 13_900_000_100 + tries;
    const code = await askCode(`${name}`);
    await login(`name=${name}&randomcode=${code === '0000' ? '0001' : '0000'}`);
  }
  const name = '13800000002';
  expect(await login(`name=${name}&randomcode=${await askCode(name)}`)).toMatchObject({ result: 702502 });
  await send('POST', '/dev/reset', { body: {} });
  expect(await login(`name=${name}&randomcode=${await askCode(name)}`)).toMatchObject({ result: 0 });
});

it('sends a response that a test has set only `times` times', async () => {
  const order = { path: '/psc/v1/query/ability/info', status: 500, body: '<html>', times: 1 };
  expect(await send('POST', '/dev/reply', { body: order })).toMatchObject({ result: 0 });
  const status = async () => (await fetch(service.url + order.path)).status;
  expect([await status(), await status()]).toEqual([500, 401]);
});
