import { afterEach, beforeEach, expect, test } from 'vitest';
import { startSfu } from './startSfu';
import { connect, publication } from './testing';

let started: Awaited<ReturnType<typeof startSfu>>;
beforeEach(async () => {
  started = await startSfu();
});
afterEach(() => started.close());

const accepted = expect.objectContaining({ response: true, ok: true });
const rejected = expect.objectContaining({ response: true, errorCode: 400 });
const closed = { notification: true, method: 'conferenceReleased', data: {} };

test('accepts a signalling URL only from its own peer, and only until that peer leaves', async () => {
  const { sfu } = started;
  const request = (address: string, roomId: string, peerId: string) =>
    connect(address, roomId, peerId)('getRouterRtpCapabilities');
  const address = sfu.address('room', 'zhang');
  sfu.address('room', 'li');
  expect(await request(address, 'room', 'li')).toEqual(closed);
  expect(await request(address, 'other', 'zhang')).toEqual(closed);
  expect(await request(address.slice(0, -1), 'room', 'zhang')).toEqual(closed);
  expect(await request(address, 'room', 'zhang')).toEqual(accepted);
  for (const peer of sfu.peersOf('room', 'zhang')) peer.end();
  expect(await request(address, 'room', 'zhang')).toEqual(closed);
});

test('rejects a producer with an invalid SSRC, and more than 31 producers', async () => {
  const request = connect(started.sfu.address('room', 'zhang'), 'room', 'zhang');
  const { id } = (await request('createWebRtcTransport', { producing: true })).data;
  const publish = (ssrc: number) => request('produce', publication(id, 'video', ssrc));
  for (const ssrc of [0, -1, 2 ** 32]) expect(await publish(ssrc)).toEqual(rejected);
  for (let ssrc = 1; ssrc <= 31; ssrc++) expect(await publish(ssrc)).toEqual(accepted);
  expect(await publish(32)).toEqual(rejected);
});
