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
let line: Signalling;
const onGone = vi.fn();

beforeEach(() => {
  time = new TestTime();
  line = new Signalling(
    { onRequest: async () => ({}), onGone, isLost: () => false },
    120_000,
    new AbortController().signal,
  );
  onGone.mockClear();
});
afterEach(() => clock.use());

function connect() {
  const socket = new Socket();
  line.attach(socket as unknown as WebSocket, new PassThrough());
  return socket;
}

test('what a lost socket may have taken with it comes again on the next one', async () => {
  const first = connect();
  line.notify('peerClosed', { peerId: 'confirmed' });
  await time.advance(5000);
  line.notify('peerClosed', { peerId: 'under way' });
  first.emit('pong', Buffer.from(first.ping.mock.lastCall?.[0]));
  first.close();
  line.notify('peerClosed', { peerId: 'meanwhile' });
  line.notify('activeSpeaker', [{ peerId: 'out of date' }]);
  expect(connect().sent).toEqual(['under way', 'meanwhile']);
});

test('a silent socket is given up, and the peer two minutes later', async () => {
  connect();
  await time.advance(20_000 + 119_000);
  connect();
  await time.advance(20_000 + 119_000);
  expect(onGone).not.toHaveBeenCalled();
  await time.advance(1000);
  expect(onGone).toHaveBeenCalledOnce();
});
