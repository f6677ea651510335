import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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

test('whatever somebody publishes costs their own connection at most', async () => {
  const join = async (name: string) => {
    const ask = connect(started.sfu.address('room', name), 'room', name);
    const { id: transportId } = (await ask('createWebRtcTransport', { producing: true })).data;
    const publish = (ssrc: number) => ask('produce', publication(transportId, 'video', ssrc));
    return { publish, restart: () => ask('restartIce', { transportId }) };
  };
  const [li, rogue] = [await join('li'), await join('rogue')];
  for (const ssrc of [0, -1, 2 ** 32]) expect(await rogue.publish(ssrc)).toEqual(refused);
  /** More than a report has room for. */
  for (let ssrc = 1; ssrc < 300; ssrc++) await rogue.publish(ssrc);
  await vi.waitFor(async () => expect(await rogue.restart()).toEqual(refused), 10_000);
  expect(await li.publish(1)).toEqual(served);
  expect(await li.restart()).toEqual(served);
});
