import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type WebSocket as ServerSocket, WebSocket, WebSocketServer } from 'ws';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { SignalClient } from './SignalClient';

/** As in a browser, a connection that fails only closes. */
class BrowserSocket extends WebSocket {
  constructor(...address: ConstructorParameters<typeof WebSocket>) {
    super(...address);
    this.on('error', () => {});
  }
}

let server: WebSocketServer;
let url: string;
let client: SignalClient;
let abortController: AbortController;

beforeEach(async () => {
  vi.stubGlobal('WebSocket', BrowserSocket);
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
  abortController = new AbortController();
  client = new SignalClient(abortController.signal);
});
afterEach(() => {
  abortController.abort();
  server.close();
  clock.use();
  vi.unstubAllGlobals();
});

/** Gets in without a word. */
const enter = async () => {};

/** Connects the client and answers the server's end of the line. */
async function connect() {
  const connected = once(server, 'connection') as Promise<[ServerSocket]>;
  expect(await client.connect(url, 4000, enter)).toBe(true);
  return (await connected)[0];
}
const next = async (socket: ServerSocket) => JSON.parse(String((await once(socket, 'message'))[0]));

test.each([
  ['"ok":true,"data":{"status":0}', { ok: true, value: { status: 0 } }],
  ['"ok":true', { ok: true, value: {} }],
  ['"ok":false', { ok: false, error: { code: 500, reason: '' } }],
  ['"errorCode":403,"errorReason":"no"', { ok: false, error: { code: 403, reason: 'no' } }],
])('a request answered with %s', async (answer, result) => {
  const socket = await connect();
  expect(socket.protocol).toBe('protoo');
  const asked = client.request('changeDisplayName', { displayName: '张三' });
  const { id, ...frame } = await next(socket);
  expect(frame).toEqual({
    request: true,
    method: 'changeDisplayName',
    data: { displayName: '张三', sid: expect.stringMatching(/^f\d{19}$/) },
  });
  socket.send('no frame at all');
  socket.send(`{"response":true,"id":${id + 1},"ok":true}`);
  socket.send(`{"response":true,"id":${id},${answer}}`);
  expect(await asked).toEqual(result);
});

test('the SFU speaks and asks; what cannot be read or is not known is dropped', async () => {
  const heard: unknown[] = [];
  client.events.on('activeSpeaker', (speakers) => heard.push(speakers));
  client.events.on('peerClosed', (peer) => heard.push(peer));
  client.events.on('newConsumer', ({ id, accept }) => {
    heard.push(id);
    accept();
  });
  const socket = await connect();
  socket.send('{"notification":true,"method":"activeSpeaker","data":{"peerId":"a"}}');
  socket.send('{"notification":true,"method":"toString","data":{}}');
  socket.send('{"notification":true,"method":"activeSpeaker","data":[{"peerId":"b"},7]}');
  socket.send('{"notification":true,"method":"peerClosed","data":{"peerId":"b"}}');
  socket.send('{"request":true,"id":"5","method":"newConsumer","data":{}}');
  socket.send(
    '{"request":true,"id":6,"method":"newConsumer","data":{"id":"c","producerId":"p","peerId":"b","kind":"audio",' +
      '"rtpParameters":{"codecs":[],"headerExtensions":[],"encodings":[],"rtcp":{"cname":"n","reducedSize":true}}}}',
  );
  expect(await next(socket)).toEqual({ response: true, id: 6, ok: true, data: {} });
  expect(heard).toEqual([[{ peerId: 'b' }, { peerId: '' }], { peerId: 'b' }, 'c']);
});

test('a connection that is lost, replaced or ended takes what waits for an answer with it', async () => {
  const first = await connect();
  const asked = client.request('leave', { status: 2 });
  const second = await connect();
  expect(await asked).toEqual({ ok: false, error: { code: 0, reason: 'peer closed' } });
  if (first.readyState !== WebSocket.CLOSED) await once(first, 'close');
  expect(client.connected.value).toBe(true);

  second.terminate();
  await vi.waitFor(() => expect(client.connected.value).toBe(false));
  expect((await client.request('leave', { status: 2 })).ok).toBe(false);

  const third = await connect();
  abortController.abort();
  await once(third, 'close');
  expect(client.connected.value).toBe(false);
  expect(await client.connect(url, 4000, enter)).toBe(false);
});

test('on the way into the room only the entry asks, nothing is heard, and "leave" gets out', async () => {
  const heard: string[] = [];
  client.events.on('peerClosed', ({ peerId }) => heard.push(peerId));
  const connected = once(server, 'connection') as Promise<[ServerSocket]>;
  const isIn = client.connect(url, 4000, async (request) => {
    expect(await request('changeDisplayName', { displayName: '' })).toEqual({});
    expect([client.connected.value, heard]).toEqual([false, []]);
  });
  const [socket] = await connected;
  const { id } = await next(socket);
  expect(await client.request('changeDisplayName', { displayName: '' })).toMatchObject({ ok: false });
  void client.leave(8);
  expect(await next(socket)).toMatchObject({ method: 'leave', data: { status: 8 } });
  socket.send('{"notification":true,"method":"peerClosed","data":{"peerId":"b"}}');
  socket.send(`{"response":true,"id":${id},"ok":true}`);
  expect(await isIn).toBe(true);
  await vi.waitFor(() => expect(heard).toEqual(['b']));

  const refused = client.connect(url, 4000, () => Promise.reject(new Error('refused')));
  expect([await refused, client.connected.value]).toEqual([false, false]);
});

test('a line that has died in silence is noticed', async () => {
  const time = new TestTime();
  const socket = await connect();
  const spoken = new Promise((heard) => client.events.on('peerClosed', heard));
  socket.send('{"notification":true,"method":"peerClosed","data":{"peerId":"b"}}');
  await spoken;
  const asked = next(socket);
  await time.advance(40_000);
  expect((await asked).method).toBe('getRouterRtpCapabilities');
  expect(client.connected.value).toBe(true);
  await time.advance(23_000);
  expect(client.connected.value).toBe(false);
});

test('a connection that does not open in time or is refused answers so', async () => {
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  await once(silent, 'listening');
  expect(await client.connect(`ws://127.0.0.1:${(silent.address() as AddressInfo).port}`, 50, enter)).toBe(
    false,
  );
  silent.close();
  expect(await client.connect('ws://127.0.0.1:1', 4000, enter)).toBe(false);
  expect(await client.connect(url.replace('127.0.0.1', '127.0.0.1.nip.io'), 4000, enter)).toBe(false);
});
