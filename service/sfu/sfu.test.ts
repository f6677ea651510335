import { afterEach, beforeEach, expect, test } from 'vitest';
import { startSfu } from './alone';
import { connect, publication } from './testing';

let started: Awaited<ReturnType<typeof startSfu>>;
beforeEach(async () => {
  started = await startSfu();
});
afterEach(() => started.close());

const served = expect.objectContaining({ response: true, ok: true });
const refused = expect.objectContaining({ response: true, errorCode: 400 });
const turnedAway = { notification: true, method: 'conferenceReleased', data: {} };

test('an address serves its own peer, as long as that belongs to the room', async () => {
  const { sfu } = started;
  const asks = (address: string, roomId: string, peerId: string) =>
    connect(address, roomId, peerId)('getRouterRtpCapabilities');
  const address = sfu.address('room', 'zhang');
  sfu.address('room', 'li');
  expect(await asks(address, 'room', 'li')).toEqual(turnedAway);
  expect(await asks(address, 'other', 'zhang')).toEqual(turnedAway);
  expect(await asks(address.slice(0, -1), 'room', 'zhang')).toEqual(turnedAway);
  expect(await asks(address, 'room', 'zhang')).toEqual(served);
  for (const peer of sfu.peersOf('room', 'zhang')) peer.end();
  expect(await asks(address, 'room', 'zhang')).toEqual(turnedAway);
});

test('nobody publishes what cannot be reported', async () => {
  const ask = connect(started.sfu.address('room', 'zhang'), 'room', 'zhang');
  const { id } = (await ask('createWebRtcTransport', { producing: true })).data;
  const publish = (ssrc: number) => ask('produce', publication(id, 'video', ssrc));
  for (const ssrc of [0, -1, 2 ** 32]) expect(await publish(ssrc)).toEqual(refused);
  for (let ssrc = 1; ssrc <= 31; ssrc++) expect(await publish(ssrc)).toEqual(served);
  expect(await publish(32)).toEqual(refused);
});
