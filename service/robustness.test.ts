/*
 * Sends malformed, oversized and foreign requests to a real service and checks that it refuses
 * them and keeps running. The tests share one service and one signed-in host, and run in order.
 * Those that need a meeting create a new one, as earlier requests may have changed or ended the
 * last. Raw sockets are used where the test needs control over the exact bytes or their timing.
 */
import { get } from 'node:http';
import { connect } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { routes } from './routes';
import { type Service, startService } from './Service';
import { dev, Person } from './testing';

let service: Service;
let host: Person;
beforeAll(async () => {
  service = await startService();
  host = await Person.signIn(service, 1);
  await host.create();
});
afterAll(() => service.close());

it('rejects invalid input on every route without an internal error', async () => {
  // No content, broken JSON, JSON that isn't an object with fields, and an object whose fields
  // have wrong types.
  const bodies = ['', '{', 'null', '[]', '{"mems":{},"settings":7,"filter":1,"uuid":null}'];
  const send = async (method: string, path: string, id: string, body?: string) => {
    const query = `?filter=${encodeURIComponent(body ?? '{"and":3}')}&as=999&pageindex=-5`;
    const headers = { authorization: `Bearer ${host.token}`, 'content-type': 'application/json' };
    const address = service.url + path.replace(/:\w+/g, id) + query;
    // Redirects aren't followed, so that the status is the one of the route itself.
    const reply = await fetch(address, { method, headers, body, redirect: 'manual' });
    // A body that isn't an object must not count as success. A reply with status 200 passes only
    // if its `result` isn't 0.
    const isNoObject = ['{', 'null', '[]'].includes(body ?? '') && reply.status === 200;
    const accepted = isNoObject && (await reply.json()).result === 0;
    return reply.status < 500 && !accepted ? [] : [`${method} ${address} ${body}`];
  };
  // Left out because all requests here depend on the same service state and the same token.
  const disruptive = ['/dev/reset', '/dev/reply', '/sso/v1/auth/users/logout'];
  const failures: string[] = [];
  for (const { method, path } of routes.filter((route) => !disruptive.includes(route.path))) {
    // The second id is an incomplete percent encoding, which `decodeURIComponent` can't decode.
    for (const id of [host.uuid, '%E0%A4%A']) {
      // `fetch` throws if a GET request has a body, so these routes get the invalid values only
      // through the query.
      const sent = method === 'GET' ? [undefined] : bodies;
      failures.push(...(await Promise.all(sent.map((body) => send(method, path, id, body)))).flat());
    }
  }
  // Comparing the whole list shows every failing request at once, not just the first.
  expect(failures).toEqual([]);
});

it('reads the whole body before it responds, so that the connection stays open', async () => {
  const { port } = new URL(service.url);
  for (const path of ['/cc/v1/conferences/join', '/nowhere', '/dev/ordered']) {
    await dev(service, 'reply', { path: '/dev/ordered' });
    const line = connect(Number(port), '127.0.0.1');
    let answers = '';
    line.on('data', (data) => (answers += data));
    // Announces two bytes of body but doesn't send them yet.
    const head = `POST ${path} HTTP/1.1\r\nHost: localhost\r\nContent-Length: 2\r\n\r\n`;
    await new Promise<void>((sent) => line.write(head, () => sent()));
    // Five complete requests on other connections give a premature answer time to arrive.
    for (let others = 0; others < 5; others++) await dev(service, 'contacts');
    expect(answers).toBe('');
    // Sends the missing body and then a second full request on the same connection. Two answers
    // prove that the first one didn't close it.
    line.write(`{}${head}{}`);
    await expect.poll(() => answers.match(/HTTP/g)?.length).toBe(2);
    line.destroy();
  }
});

it('rejects requests of other websites to the routes under /dev', async () => {
  const status = async (path: string, origin: string) =>
    (await fetch(service.url + path, { headers: { origin } })).status;
  for (const own of ['http://localhost:5173', 'http://127.0.0.1']) {
    expect(await status('/dev/user?as=1', own)).toBe(200);
  }
  // The second origin only begins with `localhost`, so comparing the start of the name wouldn't be
  // enough. Browsers send `null` for pages without an origin of their own, such as sandboxed
  // frames.
  for (const other of ['https://example.com', 'http://localhost.example.com', 'null']) {
    expect(await status('/dev/user?as=1', other)).toBe(403);
    expect(await status('/cc/v1/conferences/x', other)).toBe(401); // the page in a host app has another origin
  }
});

it('rejects requests to another host name, which could be DNS rebinding', async () => {
  const status = (host: string) =>
    new Promise((done) => {
      // `resume` discards the body, so that the response can finish, and returns the reply itself.
      get(`${service.url}/dev/user?as=1`, { headers: { host } }, (reply) => done(reply.resume().statusCode));
    });
  expect(await status('127.0.0.1:8080')).toBe(200);
  expect(await status('rebound.example:8080')).toBe(403);
});

it('rejects invisible names, and removes characters that reverse the text', async () => {
  await host.create();
  const rename = (username: string) => host.act('PUT participants/rename', { username });
  // A zero-width space and a Hangul filler: nothing visible would remain, so the name is refused.
  // The override character in the next name is only removed, and the rest is kept.
  expect(await rename('\u200b\u3164')).toMatchObject({ result: 100400 });
  expect(await rename('\u202e张三')).toMatchObject({ result: 0 });
  expect((await host.members()).map(({ username }) => username)).toEqual(['张三']);
});

it('rejects a request without an operator', async () => {
  await host.create();
  expect(await host.act('PUT mute-all', { operator: undefined, mute: 1 })).toMatchObject({ result: 100400 });
});

it('rejects input that is too long', async () => {
  expect(await host.create({ theme: 'x'.repeat(20_000_000) })).toMatchObject({ result: 413 });
  expect(await host.create({ username: 'x'.repeat(65) })).toMatchObject({ result: 100400 });
  // Both attempts above were refused, so the chat message needs a meeting of its own.
  await host.create();
  const words = { msg_to_type: 1, content: { msg: 'x'.repeat(50_001) } };
  expect(await host.act('POST chat', words)).toMatchObject({ result: 100400, msg: '消息过长' });
});

it('keeps running after invalid or incomplete WebSocket frames', async () => {
  host = await Person.signIn(service, 1);
  await host.create();
  // Broken JSON, a value that isn't an object, a field of the wrong type, and a message to a
  // meeting and member that don't exist.
  for (const nonsense of ['{', 'null', '{"touuid":1}', '{"touuid":"x","tomemid":"y","minfo":"leave"}']) {
    host.socket.send(nonsense);
  }
  host.socket.send(Buffer.from([1, 2, 3]));
  const path = `/wss?token=${host.user.token}&userid=${host.user.id}`;
  const raw = connect(Number(new URL(service.url).port), '127.0.0.1');
  // The handshake is written by hand because a WebSocket client wouldn't send the broken frame
  // that follows.
  raw.write(
    `GET ${path} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n` +
      'Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n',
  );
  await new Promise((done) => raw.once('data', done));
  // The frame stops within its header, and then the connection drops.
  raw.write(Buffer.from([0x81, 0xff, 0, 0]));
  raw.destroy();
  // An unknown token, a valid token with the id of another user, a wrong path, and a path that
  // can't be parsed as a URL.
  for (const wrong of [
    `/wss?token=x&userid=1`,
    `/wss?token=${host.user.token}&userid=2`,
    '/elsewhere',
    '//',
  ]) {
    const refused = connect(Number(new URL(service.url).port), '127.0.0.1');
    refused.write(`GET ${wrong} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`);
    // Without `resume`, unread data would keep the socket from closing, and the test would hang.
    await new Promise((done) => refused.once('close', done).resume());
  }
  // The event arrives over the socket that sent the nonsense, so both the service and this
  // connection still work.
  await host.act('PUT settings', { is_lock: 1 });
  expect(await host.pushed()).toContainEqual(expect.objectContaining({ event: 'conf.setting_changed' }));
});
