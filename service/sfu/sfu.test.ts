import { afterEach, beforeEach, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { startSfu } from './alone';

let started: Awaited<ReturnType<typeof startSfu>>;
beforeEach(async () => {
  started = await startSfu();
});
afterEach(() => started.close());

const opens = (address: string, roomId: string, peerId: string) =>
  new Promise<boolean>((answer) => {
    const socket = new WebSocket(`${address}/?${new URLSearchParams({ roomId, peerId })}`, 'protoo');
    socket.on('open', () => answer(true)).on('error', () => answer(false));
  });

test('an address serves its own peer, as long as that belongs to the room', async () => {
  const { sfu } = started;
  const address = sfu.address('room', 'zhang');
  sfu.address('room', 'li');
  expect(await opens(address, 'room', 'li')).toBe(false);
  expect(await opens(address, 'other', 'zhang')).toBe(false);
  expect(await opens(address.slice(0, -1), 'room', 'zhang')).toBe(false);
  expect(await opens(address, 'room', 'zhang')).toBe(true);
  sfu.removePeer('room', 'zhang');
  expect(await opens(address, 'room', 'zhang')).toBe(false);
});
