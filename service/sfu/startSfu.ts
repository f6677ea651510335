import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { defaultDependencies } from '../dependencies';
import type { Variant } from '../variants';
import { type MediaStatus, Sfu, type SfuCallbacks } from './index';
import { signallingUrl } from './testing';

/** Starts an SFU without the meeting service, for tests. `reported` lists its notifications to the service. */
export async function startSfu() {
  const reported: { event: string; peerId: string; status?: MediaStatus | number }[] = [];
  const server = createServer();
  const callbacks: SfuCallbacks = {
    joined: (_, peerId) => reported.push({ event: 'joined', peerId }),
    mediaStatus: (_, peerId, status) => reported.push({ event: 'mediaStatus', peerId, status }),
    mayPublish: () => true,
    left: (_, peerId, status) => reported.push({ event: 'left', peerId, status }),
  };
  const variants = new Set<Variant>();
  const sfu = new Sfu(server, callbacks, { ...defaultDependencies, variants });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const address = (roomId: string, peerId: string) =>
    signallingUrl(sfu.address(roomId, peerId), roomId, peerId);
  const close = async () => {
    await sfu.close();
    server.close();
  };
  return { sfu, variants, reported, port: (server.address() as AddressInfo).port, address, close };
}
