import type { BrowserCommand } from 'vitest/node';
import { load } from './load.ts';

type SfuModule = typeof import('../../service/sfu/startSfu.ts');

type MediaStatus = import('../../service/sfu/index.ts').MediaStatus;
type Variant = import('../../service/variants.ts').Variant;
type Failure = import('../../service/sfu/index.ts').Failure;
type PublishedDevices = { camera?: boolean; microphone?: boolean };
const running = new Map<number, Awaited<ReturnType<SfuModule['startSfu']>>>();

/** Lets tests that run in the browser start and control an SFU without the rest of the service. */
export const sfuCommands = {
  /** Returns the port of the SFU, which the other commands need. */
  startSfu: (async () => {
    const { startSfu } = await load<SfuModule>('../../service/sfu/startSfu.ts');
    const started = await startSfu();
    running.set(started.port, started);
    return started.port;
  }) satisfies BrowserCommand<[]>,

  /** Returns the signalling URL for a peer. */
  sfuAddress: (async (_, port, roomId, peerId) =>
    running.get(port)!.address(roomId, peerId)) satisfies BrowserCommand<
    [port: number, roomId: string, peerId: string]
  >,

  addSfuSource: (async (_, port, roomId, peerId, devices) => {
    running.get(port)!.sfu.addSource(roomId, peerId, devices);
  }) satisfies BrowserCommand<[port: number, roomId: string, peerId: string, devices: PublishedDevices]>,

  dropSfuNetwork: (async (_, port, peerId, seconds) => {
    running.get(port)!.sfu.dropNetwork(peerId, seconds);
  }) satisfies BrowserCommand<[port: number, peerId: string, seconds: number]>,

  loseSfuMedia: (async (_, port, peerId, share) => {
    running.get(port)!.sfu.loseMedia(peerId, share);
  }) satisfies BrowserCommand<[port: number, peerId: string, share: number]>,

  /** Sets which requests fail from now on. */
  failSfu: (async (_, port, ...failures) => {
    running.get(port)!.sfu.failures = failures;
  }) satisfies BrowserCommand<[port: number, ...Failure[]]>,

  addSfuVariants: (async (_, port, ...variants) => {
    for (const variant of variants) running.get(port)!.variants.add(variant);
  }) satisfies BrowserCommand<[port: number, ...Variant[]]>,

  restartSfu: (async (_, port) => running.get(port)!.sfu.restart()) satisfies BrowserCommand<[port: number]>,

  /** Returns the media status that the SFU has reported for a peer. */
  sfuRecord: (async (_, port, peerId) => {
    const statuses = running
      .get(port)!
      .reported.filter((one) => one.event === 'mediaStatus' && one.peerId === peerId);
    return Object.assign({}, ...statuses.map(({ status }) => status));
  }) satisfies BrowserCommand<[port: number, peerId: string]>,

  stopSfu: (async (_, port) => {
    await running.get(port)?.close();
    running.delete(port);
  }) satisfies BrowserCommand<[port: number]>,
};

declare module 'vitest/browser' {
  interface BrowserCommands {
    startSfu(): Promise<number>;
    sfuAddress(port: number, roomId: string, peerId: string): Promise<string>;
    addSfuSource(port: number, roomId: string, peerId: string, devices: PublishedDevices): Promise<void>;
    dropSfuNetwork(port: number, peerId: string, seconds: number): Promise<void>;
    loseSfuMedia(port: number, peerId: string, share: number): Promise<void>;
    failSfu(port: number, ...failures: Failure[]): Promise<void>;
    addSfuVariants(port: number, ...variants: Variant[]): Promise<void>;
    restartSfu(port: number): Promise<void>;
    sfuRecord(port: number, peerId: string): Promise<MediaStatus>;
    stopSfu(port: number): Promise<void>;
  }
}
