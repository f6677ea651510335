import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type WebSocket as ServerSocket, WebSocket, WebSocketServer } from 'ws';
import { clock } from '../core/clock';
import { TestTime } from '../core/TestTime';
import { SignalClient } from './SignalClient';

/** Doesn't throw when a connection fails, like the WebSocket of a browser. */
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

/** Joins the room without a request. */
const join = async () => {};

/** Connects the client, and returns the server's socket. */
async function connect() {
  const connected = once(server, 'connection') as Promise<[ServerSocket]>;
  expect(await client.connect(url, 4000, join)).toBe(true);
  return (await connected)[0];
}
const next = async (socket: ServerSocket) => JSON.parse(String((await once(socket, 'message'))[0]));

test.each([
  ['"ok":true,"data":{"status":0}', { ok: true, value: { status: 0 } }],
  ['"ok":true', { ok: true, value: {} }],
  ['"ok":false', { ok: false, error: { code: 500, reason: '' } }],
  ['"errorCode":403,"errorReason":"no"', { ok: false, error: { code: 403, reason: 'no' } }],
])('returns the result of a request whose response contains %s', async (json, result) => {
  const socket = await connect();
  expect(socket.protocol).toBe('protoo');
  const response = client.request('changeDisplayName', { displayName: '张三' });
  const { id, ...frame } = await next(socket);
  expect(frame).toEqual({
    request: true,
    method: 'changeDisplayName',
    data: { displayName: '张三', sid: expect.stringMatching(/^f\d{19}$/) },
  });
  socket.send('not a frame');
  socket.send(`{"response":true,"id":${id + 1},"ok":true}`);
  socket.send(`{"response":true,"id":${id},${json}}`);
  expect(await response).toEqual(result);
});

test('emits notifications and requests of the SFU, and ignores unknown or invalid ones', async () => {
  const received: unknown[] = [];
  client.events.on('activeSpeaker', (speakers) => received.push(speakers));
  client.events.on('peerClosed', (peer) => received.push(peer));
  client.events.on('newConsumer', ({ id, accept }) => {
    received.push(id);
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
  expect(received).toEqual([[{ peerId: 'b' }, { peerId: '' }], { peerId: 'b' }, 'c']);
});

test('fails pending requests when the connection is lost, replaced or closed', async () => {
  const first = await connect();
  const response = client.request('leave', { status: 2 });
  const second = await connect();
  expect(await response).toEqual({ ok: false, error: { code: 0, reason: 'peer closed' } });
  if (first.readyState !== WebSocket.CLOSED) await once(first, 'close');
  expect(client.connected.value).toBe(true);

  second.terminate();
  await vi.waitFor(() => expect(client.connected.value).toBe(false));
  expect((await client.request('leave', { status: 2 })).ok).toBe(false);

  const third = await connect();
  abortController.abort();
  await once(third, 'close');
  expect(client.connected.value).toBe(false);
  expect(await client.connect(url, 4000, join)).toBe(false);
});

test('while joining, sends only the requests of the join and "leave", and holds notifications back', async () => {
  const received: string[] = [];
  client.events.on('peerClosed', ({ peerId }) => received.push(peerId));
  const connected = once(server, 'connection') as Promise<[ServerSocket]>;
  const hasJoined = client.connect(url, 4000, async (request) => {
    expect(await request('changeDisplayName', { displayName: '' })).toEqual({});
    expect([client.connected.value, received]).toEqual([false, []]);
  });
  const [socket] = await connected;
  const { id } = await next(socket);
  expect(await client.request('changeDisplayName', { displayName: '' })).toMatchObject({ ok: false });
  void client.leave(8);
  expect(await next(socket)).toMatchObject({ method: 'leave', data: { status: 8 } });
  socket.send('{"notification":true,"method":"peerClosed","data":{"peerId":"b"}}');
  socket.send(`{"response":true,"id":${id},"ok":true}`);
  expect(await hasJoined).toBe(true);
  await vi.waitFor(() => expect(received).toEqual(['b']));

  const rejected = client.connect(url, 4000, () => Promise.reject(new Error('rejected')));
  expect([await rejected, client.connected.value]).toEqual([false, false]);
});

test('closes the connection if the SFU does not respond any more', async () => {
  const time = new TestTime();
  const socket = await connect();
  const received = new Promise((resolve) => client.events.on('peerClosed', resolve));
  socket.send('{"notification":true,"method":"peerClosed","data":{"peerId":"b"}}');
  await received;
  const request = next(socket);
  await time.advance(40_000);
  expect((await request).method).toBe('getRouterRtpCapabilities');
  expect(client.connected.value).toBe(true);
  await time.advance(23_000);
  expect(client.connected.value).toBe(false);
});

test('returns false if the connection does not open in time, is rejected or is not encrypted', async () => {
  const silentServer = createServer(() => {}).listen(0, '127.0.0.1');
  await once(silentServer, 'listening');
  expect(
    await client.connect(`ws://127.0.0.1:${(silentServer.address() as AddressInfo).port}`, 50, join),
  ).toBe(false);
  silentServer.close();
  expect(await client.connect('ws://127.0.0.1:1', 4000, join)).toBe(false);
  expect(await client.connect(url.replace('127.0.0.1', '127.0.0.1.nip.io'), 4000, join)).toBe(false);
});
