import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { defaultDependencies } from '../dependencies';
import type { Variant } from '../variants';
import { type MediaStatus, Sfu, type SfuHost } from './index';
import { signallingUrl } from './testing';

/** An SFU without the rest of the service, for tests; `told` is what the rest would have heard from it. */
export async function startSfu() {
  const told: { event: string; peerId: string; status?: MediaStatus | number }[] = [];
  const server = createServer();
  const host: SfuHost = {
    joined: (_, peerId) => told.push({ event: 'joined', peerId }),
    mediaStatus: (_, peerId, status) => told.push({ event: 'mediaStatus', peerId, status }),
    mayPublish: () => true,
    left: (_, peerId, status) => told.push({ event: 'left', peerId, status }),
  };
  const variants = new Set<Variant>();
  const sfu = new Sfu(server, host, { ...defaultDependencies, variants });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const address = (roomId: string, peerId: string) =>
    signallingUrl(sfu.address(roomId, peerId), roomId, peerId);
  const close = async () => {
    await sfu.close();
    server.close();
  };
  return { sfu, variants, told, port: (server.address() as AddressInfo).port, address, close };
}
