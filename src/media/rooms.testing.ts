import { afterEach, beforeEach, expect, vi } from 'vitest';
import { commands } from 'vitest/browser';
import '../../tests/support/ownCamera';
import { clock } from '../core/clock';
import { Engine, type JoinMeetingOptions } from './Engine';
import type { Peer } from './Peer';
import { RoomClientRepository } from './RoomClientRepository';

/** An SFU for each test of a file that imports this, and what its members do and see. */
export let port: number;
export let rooms: RoomClientRepository[] = [];
let captures: Promise<MediaStream>[] = [];
let captured: MediaStreamTrack[] = [];

beforeEach(async () => {
  port = await commands.startSfu();
  const { mediaDevices } = navigator;
  const capture = mediaDevices.getUserMedia.bind(mediaDevices);
  const record = async (constraints?: MediaStreamConstraints) => {
    const coming = capture(constraints);
    captures.push(coming);
    const stream = await coming;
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
  /** A real one asks for a click first. */
  vi.spyOn(mediaDevices, 'getDisplayMedia').mockImplementation(() => record({ video: true }));
});

afterEach(async () => {
  clock.use();
  for (const { engine } of rooms) engine.leave(2);
  await nothingIsCaptured();
  rooms = [];
  captures = [];
  captured = [];
  vi.restoreAllMocks();
  await commands.stopSfu(port);
});

export const patiently = (check: () => unknown) => vi.waitFor(check, { timeout: 30_000, interval: 50 });

export const live = () => captured.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind);

/** Also once all has come that was asked for. */
export async function nothingIsCaptured() {
  await Promise.allSettled(captures);
  await patiently(() => expect(live()).toEqual([]));
}

export async function enter(name: string, options: Partial<JoinMeetingOptions> = {}) {
  const room = new RoomClientRepository(new Engine());
  room.engine.remote.isRoomVisible.value = true;
  rooms.push(room);
  const findRoom = () => commands.sfuAddress(port, 'room', name);
  const off = { microphoneOn: false, cameraOn: false };
  await room.engine.connect(await findRoom(), { displayName: name, ...off, findRoom, ...options });
  return room;
}

/** What somebody has sent to the SFU so far, and over which sockets. */
export function sentBy(name: string) {
  const { calls, contexts } = vi.mocked(WebSocket.prototype.send).mock;
  return calls
    .map(([text], i) => ({ text: String(text), socket: contexts[i] as WebSocket }))
    .filter(({ socket }) => socket.url.includes(`peerId=${name}&`));
}

export function cutLine(name: string) {
  for (const { socket } of sentBy(name)) socket.close();
}

/** Pictures decoded, or the energy of the sound heard. */
async function received(peer: Peer, kind: 'audio' | 'video' | 'screen'): Promise<number> {
  const stats = [...((await peer[`${kind}Consumer`].value?.getStats()) ?? new Map()).values()];
  const { framesDecoded, totalAudioEnergy } = stats.find(({ type }) => type === 'inbound-rtp') ?? {};
  return framesDecoded ?? totalAudioEnergy ?? 0;
}

export async function arrives(peer: Peer, kind: 'audio' | 'video' | 'screen') {
  const before = await received(peer, kind);
  await patiently(async () => expect(await received(peer, kind)).toBeGreaterThan(before));
}
