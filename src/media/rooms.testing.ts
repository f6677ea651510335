import { afterEach, beforeEach, expect, vi } from 'vitest';
import { commands } from 'vitest/browser';
import '../../tests/support/ownCamera';
import { clock } from '../core/clock';
import { Engine, type JoinMeetingOptions } from './Engine';
import type { Peer } from './Peer';
import { RoomClientRepository } from './RoomClientRepository';

/** The port of the SFU, which is started before each test of the file that imports this module. */
export let port: number;
/** The members who have joined with `enter`. */
export let rooms: RoomClientRepository[] = [];
let captures: Promise<MediaStream>[] = [];
let captured: MediaStreamTrack[] = [];

beforeEach(async () => {
  port = await commands.startSfu();
  const { mediaDevices } = navigator;
  const capture = mediaDevices.getUserMedia.bind(mediaDevices);
  const record = async (constraints?: MediaStreamConstraints) => {
    const capturing = capture(constraints);
    captures.push(capturing);
    const stream = await capturing;
    captured.push(...stream.getTracks());
    return stream;
  };
  vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(record);
  const { clone } = MediaStreamTrack.prototype;
  vi.spyOn(MediaStreamTrack.prototype, 'clone').mockImplementation(function (this: MediaStreamTrack) {
    const copy = clone.call(this);
    captured.push(copy);
    return copy;
  });
  vi.spyOn(WebSocket.prototype, 'send');
  /** The browser's own dialog would need a click. */
  vi.spyOn(mediaDevices, 'getDisplayMedia').mockImplementation(() => record({ video: true }));
});

afterEach(async () => {
  clock.use();
  for (const { engine } of rooms) engine.leave(2);
  await devicesAreReleased();
  rooms = [];
  captures = [];
  captured = [];
  vi.restoreAllMocks();
  await commands.stopSfu(port);
});

export const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 50 });

export const liveTracks = () =>
  captured.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind);

/** Waits until all devices are released, also those that were still being opened. */
export async function devicesAreReleased() {
  await Promise.allSettled(captures);
  await eventually(() => expect(liveTracks()).toEqual([]));
}

/** Joins the room as a new member. */
export async function enter(name: string, options: Partial<JoinMeetingOptions> = {}) {
  const room = new RoomClientRepository(new Engine());
  room.engine.remote.isRoomVisible.value = true;
  rooms.push(room);
  const findRoom = () => commands.sfuAddress(port, 'room', name);
  const off = { microphoneOn: false, cameraOn: false };
  await room.engine.connect(await findRoom(), { displayName: name, ...off, findRoom, ...options });
  return room;
}

/** Returns the frames that a member has sent to the SFU so far, with their sockets. */
export function sentBy(name: string) {
  const { calls, contexts } = vi.mocked(WebSocket.prototype.send).mock;
  return calls
    .map(([text], i) => ({ text: String(text), socket: contexts[i] as WebSocket }))
    .filter(({ socket }) => socket.url.includes(`peerId=${name}&`));
}

export function closeSockets(name: string) {
  for (const { socket } of sentBy(name)) socket.close();
}

/** Returns the number of decoded frames, or the energy of the received audio. */
async function received(peer: Peer, kind: 'audio' | 'video' | 'screen'): Promise<number> {
  const stats = [...((await peer[`${kind}Consumer`].value?.getStats()) ?? new Map()).values()];
  const { framesDecoded, totalAudioEnergy } = stats.find(({ type }) => type === 'inbound-rtp') ?? {};
  return framesDecoded ?? totalAudioEnergy ?? 0;
}

/** Waits until more media of this kind is received from a member. */
export async function mediaArrives(peer: Peer, kind: 'audio' | 'video' | 'screen') {
  const before = await received(peer, kind);
  await eventually(async () => expect(await received(peer, kind)).toBeGreaterThan(before));
}
