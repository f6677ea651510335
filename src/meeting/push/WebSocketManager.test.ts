import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryStore } from '../../../tests/support/client';
import { AppConfig } from '../../core/AppConfig';
import { clock } from '../../core/clock';
import { currentNetType } from '../../core/network';
import { session } from '../../core/session';
import { TestTime } from '../../core/TestTime';
import { userDefault } from '../../core/UserDefault';
import { respond, success } from '../service.testing';
import { webSocketManager } from './WebSocketManager';

/** A WebSocket without a server. The test calls its handlers. */
class FakeSocket {
  static all: FakeSocket[] = [];
  static readonly CONNECTING = 0;
  readyState = 1;
  onopen?: () => void;
  onmessage?: (message: { data: string }) => void;
  onclose?: () => void;
  closed = false;
  sent: string[] = [];

  constructor(readonly url: string) {
    FakeSocket.all.push(this);
  }
  send = (text: string) => this.sent.push(text);
  close = () => {
    this.closed = true;
  };
}

const { socketStatus, isLost } = webSocketManager;
const latest = () => FakeSocket.all[FakeSocket.all.length - 1]!;
let time: TestTime;

beforeEach(() => {
  webSocketManager.closeSocket();
  time = new TestTime();
  FakeSocket.all = [];
  vi.stubGlobal('WebSocket', FakeSocket);
  AppConfig.api = 'http://localhost';
  AppConfig.push = 'wss://push';
  respond({});
  userDefault.open(memoryStore());
  userDefault.sessionid.value = 's&1';
  userDefault.userid.value = '7';
  webSocketManager.openSocket();
});

afterEach(async () => {
  webSocketManager.closeSocket();
  expect(time.waiting).toBe(0);
  clock.use();
  vi.unstubAllGlobals();
});

test('opens only one socket', () => {
  webSocketManager.openSocket();
  latest().onopen!();
  webSocketManager.openSocket();
  expect(FakeSocket.all.map(({ url }) => url)).toEqual(['wss://push/wss?token=s%261&userid=7']);
});

test.each([
  ['at once', 20_000, 0],
  ['9 seconds after it was opened', 2000, 7000],
])('reconnects a lost socket %s, and emits an event', async (_, connectedMs, delayMs) => {
  const connected = vi.fn();
  const stop = webSocketManager.events.on('connected', connected);
  latest().onopen!();
  await time.advance(connectedMs);
  latest().onclose!();
  expect(socketStatus.value).toBe('reconnecting');
  if (delayMs) await time.advance(delayMs - 1);
  expect(FakeSocket.all).toHaveLength(1);
  await time.advance(1);
  latest().onopen!();
  expect(socketStatus.value).toBe('connected');
  expect(connected).toHaveBeenCalledTimes(2);
  stop();
});

test('connects with a renewed token if the service rejects the old one', async () => {
  userDefault.userExpireat.value = '2099-01-01 00:00:00';
  const renewed = success({ token: 'new', activitytimeout: 3600 });
  const isExpired = () => userDefault.sessionid.value !== 'new';
  respond({ '/ability/info': () => (isExpired() ? { result: 711100 } : success()), '/refresh/': renewed });
  for (let attempt = 1; attempt <= 2; attempt++) {
    latest().onclose!();
    await time.advance(9000);
  }
  expect(latest().url).toBe('wss://push/wss?token=new&userid=7');
});

test('reconnects at once when the network is back, also after all attempts have failed', async () => {
  latest().onopen!();
  latest().onclose!();
  currentNetType.value = 'NONE';
  await time.advance(1000);
  expect(FakeSocket.all).toHaveLength(1);
  currentNetType.value = 'WIFI';
  await time.advance(0);
  expect(FakeSocket.all).toHaveLength(2);
  await time.advance(7 * 9000);
  expect(isLost.value).toBe(true);
  const count = FakeSocket.all.length;
  currentNetType.value = 'MOBILE';
  latest().onopen!();
  expect([FakeSocket.all.length, socketStatus.value]).toEqual([count + 1, 'connected']);
});

test('gives up after six attempts, until it is opened again', async () => {
  latest().onclose!();
  for (let attempt = 1; attempt <= 6; attempt++) {
    await time.advance(9000);
    expect(FakeSocket.all).toHaveLength(1 + attempt);
    latest().onclose!();
  }
  expect(isLost.value).toBe(false);
  await time.advance(9000);
  expect([socketStatus.value, isLost.value]).toEqual(['disconnected', true]);
  webSocketManager.openSocket();
  expect([FakeSocket.all.length, isLost.value]).toEqual([8, false]);
});

const JOIN = { touuid: 'U', tomemtype: 1, tomemid: 'self', minfo: 'join' } as const;
const LEAVE_WAITING = { ...JOIN, tomemtype: 3, minfo: 'leave' } as const;
test.each([
  ['the current room', JOIN, JOIN],
  ['that the user has left the waiting room', LEAVE_WAITING, LEAVE_WAITING],
  ['the current room after a cancelled join', { ...JOIN, tomemid: 'other', minfo: 'leave' }, JOIN],
] as const)('tells the service again on a replaced socket: %s', async (_, notice, expected) => {
  latest().onopen!();
  for (const sent of [JOIN, notice]) webSocketManager.sendJoinMessage(sent);
  webSocketManager.replaceSocket();
  latest().onopen!();
  await time.advance(1000);
  expect([FakeSocket.all[0]!.closed, latest().sent]).toEqual([true, [JSON.stringify(expected)]]);
});

test('reconnects at once when the user has joined a meeting, unless a socket is connecting', async () => {
  latest().onclose!();
  await time.advance(1000);
  expect(FakeSocket.all).toHaveLength(1);
  for (const touuid of ['V', 'W']) {
    webSocketManager.sendJoinMessage({ ...JOIN, touuid });
    await time.advance(0);
    expect(FakeSocket.all).toHaveLength(2);
  }
});

test('waits 9 s for the next attempt if the meeting only reports its room again', async () => {
  latest().onopen!();
  webSocketManager.sendJoinMessage(JOIN);
  latest().onclose!();
  webSocketManager.sendJoinMessage(JOIN);
  await time.advance(8999);
  expect(FakeSocket.all).toHaveLength(1);
  await time.advance(1);
  expect(FakeSocket.all).toHaveLength(2);
});

test.each([
  ['that the user has left', LEAVE_WAITING, [JSON.stringify(LEAVE_WAITING)]],
  ['nothing about a room that they may have left meanwhile', JOIN, []],
] as const)('after an outage, tells the service %s', async (_, notice, expected) => {
  latest().onopen!();
  webSocketManager.sendJoinMessage(notice);
  latest().onclose!();
  await time.advance(9000);
  latest().onopen!();
  expect([FakeSocket.all.length, latest().sent]).toEqual([2, expected]);
});

test('keeps reconnecting, however often the connection has been lost', async () => {
  for (let loss = 1; loss <= 10; loss++) {
    latest().onopen!();
    latest().onclose!();
    await time.advance(9000);
    expect([FakeSocket.all.length, isLost.value]).toEqual([1 + loss, false]);
  }
});

test.each([
  ['as soon as it is open', () => latest().onopen!()],
  ['after a second if it does not open', () => time.advance(1000)],
])('closes a socket that is still connecting %s', async (_, wait) => {
  latest().readyState = FakeSocket.CONNECTING;
  webSocketManager.closeSocket();
  expect(latest().closed).toBe(false);
  await wait();
  expect(latest().closed).toBe(true);
  await time.advance(1000);
});

test('emits a message once that arrives on several sockets, but twice if it was sent twice', () => {
  const onMessages = vi.fn();
  const stop = webSocketManager.events.on('messages', (messages) => messages.forEach(onMessages));
  latest().onopen!();
  for (let count = 0; count < 2; count++) {
    webSocketManager.replaceSocket();
    latest().onopen!();
  }
  for (const [index, expected] of [1, 1, 1, 2, 2, 2].entries()) {
    FakeSocket.all[index % 3]!.onmessage!({ data: '[{"event":"require.mute","sid":"same"}]' });
    expect(onMessages).toHaveBeenCalledTimes(expected);
  }
  stop();
});

test('after the user has signed out, receives nothing more and does not reconnect', async () => {
  const onMessages = vi.fn();
  const stop = webSocketManager.events.on('messages', onMessages);
  const socket = latest();
  socket.onopen!();
  socket.onmessage!({ data: '[{"event":"a"},5,{"event":7}]' });
  expect(onMessages).toHaveBeenLastCalledWith([{ event: 'a' }]);
  session.signOut();
  expect([socket.closed, socket.onmessage, socketStatus.value]).toEqual([true, null, 'disconnected']);
  await time.advance(60_000);
  expect(FakeSocket.all).toHaveLength(1);
  stop();
});
