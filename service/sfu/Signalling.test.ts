import { EventEmitter } from 'node:events';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { clock } from '../../src/core/clock';
import { TestTime } from '../../src/core/TestTime';
import { Signalling } from './Signalling';

class Socket extends EventEmitter {
  sent: string[] = [];
  send = (text: string) => this.sent.push(JSON.parse(text).data.peerId);
  ping = vi.fn();
  close = () => this.emit('close');
  terminate = this.close;
}

let time: TestTime;
let signalling: Signalling;
const onTimeout = vi.fn();

beforeEach(() => {
  time = new TestTime();
  signalling = new Signalling(
    { onRequest: async () => ({}), onTimeout, isLost: () => false },
    120_000,
    new AbortController().signal,
  );
  onTimeout.mockClear();
});
afterEach(() => clock.use());

function connect() {
  const socket = new Socket();
  signalling.attach(socket as unknown as WebSocket, new PassThrough());
  return socket;
}

test('repeats unconfirmed notifications after a reconnect', async () => {
  const first = connect();
  signalling.notify('peerClosed', { peerId: 'confirmed' });
  await time.advance(5000);
  signalling.notify('peerClosed', { peerId: 'unconfirmed' });
  first.emit('pong', Buffer.from(first.ping.mock.lastCall?.[0]));
  first.close();
  signalling.notify('peerClosed', { peerId: 'sent while disconnected' });
  signalling.notify('activeSpeaker', [{ peerId: 'speaker' }]);
  expect(connect().sent).toEqual(['unconfirmed', 'sent while disconnected']);
});

test('closes a socket that does not answer pings, and removes the peer two minutes later', async () => {
  connect();
  await time.advance(20_000 + 119_000);
  connect();
  await time.advance(20_000 + 119_000);
  expect(onTimeout).not.toHaveBeenCalled();
  await time.advance(1000);
  expect(onTimeout).toHaveBeenCalledOnce();
});
