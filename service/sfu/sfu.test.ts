import { afterEach, beforeEach, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { startSfu } from './alone';

let started: Awaited<ReturnType<typeof startSfu>>;
beforeEach(async () => {
  started = await startSfu();
});
afterEach(() => started.close());

/** What somebody gets who asks for the capabilities at this address. */
const asks = (address: string, roomId: string, peerId: string) =>
  new Promise((answer) => {
    const socket = new WebSocket(`${address}/?${new URLSearchParams({ roomId, peerId })}`, 'protoo');
    const request = { request: true, id: 1, method: 'getRouterRtpCapabilities', data: {} };
    socket.on('open', () => socket.send(JSON.stringify(request)));
    socket.on('message', (text) => answer(JSON.parse(String(text))));
  });
const served = expect.objectContaining({ response: true, ok: true });
const turnedAway = { notification: true, method: 'conferenceReleased', data: {} };

test('an address serves its own peer, as long as that belongs to the room', async () => {
  const { sfu } = started;
  const address = sfu.address('room', 'zhang');
  sfu.address('room', 'li');
  expect(await asks(address, 'room', 'li')).toEqual(turnedAway);
  expect(await asks(address, 'other', 'zhang')).toEqual(turnedAway);
  expect(await asks(address.slice(0, -1), 'room', 'zhang')).toEqual(turnedAway);
  expect(await asks(address, 'room', 'zhang')).toEqual(served);
  for (const peer of sfu.peersOf('room', 'zhang')) peer.end();
  expect(await asks(address, 'room', 'zhang')).toEqual(turnedAway);
});
