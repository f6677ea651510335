import { randomBytes } from 'node:crypto';
import type { IncomingMessage, Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import * as v from 'valibot';
import type { WebSocket, WebSocketServer } from 'ws';
import { clock } from '../../src/core/clock';
import { SUBPROTOCOL } from '../../src/media/protocol';
import { type Dependencies, defaultDependencies } from '../dependencies';
import { Peer } from './Peer';
import { Room } from './Room';
import { mute, requests } from './requests';
import type { SfuCallbacks } from './SfuCallbacks';
import { Signalling } from './Signalling';

export type { MediaStatus, SfuCallbacks } from './SfuCallbacks';

/**
 * A fault that a test has requested. It affects the next requests or notifications of a method. With the method
 * `connect`, the SFU closes new connections at once.
 */
export interface Failure {
  method: string;
  /** The SFU handles the request, but doesn't respond. */
  silent: boolean;
  /** The SFU handles the request, and responds after this time in ms. */
  delay: number;
  times: number;
}

/** A member without a connection leaves the meeting after this time, even if the SFU removes their peer earlier. */
const MEMBER_TIMEOUT_MS = 120_000;
/**
 * With the variant `exclusivePeer`, the time between the response to "leave" and the end of the member's connections.
 */
const REMOVAL_DELAY_MS = 300;

/** The SFU: signalling and media relay of all rooms. It accepts WebSocket connections to `/sfu/` of `server`. */
export class Sfu {
  /** The faults that tests have requested. */
  failures: Failure[] = [];
  #sockets: WebSocketServer;
  #rooms = new Map<string, Room>();
  /** All peers, by the ticket in their signalling URL. */
  #peers = new Map<string, Peer>();
  /** The latest peer with which each member has connected, by memid. */
  #lastSeen = new Map<string, Peer>();
  /** The simulated outages, by peer id. The promise resolves when the outage ends. */
  #outages = new Map<string, Promise<boolean>>();
  #thread?: ReturnType<Dependencies['startRelay']>;
  #abortController = new AbortController();

  constructor(
    private server: Server,
    private callbacks: SfuCallbacks,
    private dependencies: Dependencies = defaultDependencies,
  ) {
    this.#sockets = new dependencies.WebSocketServer({
      noServer: true,
      maxPayload: 256 * 1024,
      handleProtocols: () => SUBPROTOCOL,
    });
    server.on('upgrade', (request, socket, head) => {
      if (request.url?.startsWith('/sfu/')) this.#connect(request, socket, head);
    });
  }

  /** Returns a signalling URL that only this peer can use. */
  address(roomId: string, peerId: string): string {
    const ticket = randomBytes(24).toString('base64url');
    this.#admit(ticket, roomId, peerId);
    return `ws://localhost:${(this.server.address() as AddressInfo).port}/sfu/${ticket}`;
  }

  /**
   * Adds a simulated member to a room, or switches its camera and microphone. It sends a recorded video, and speaks
   * from time to time.
   */
  addSource(roomId: string, peerId: string, { displayName = '', camera = false, microphone = false }) {
    const room = this.#room(roomId);
    let peer = room.peers.get(peerId);
    if (!peer) {
      peer = new Peer(peerId, room);
      peer.displayName = displayName;
      this.#remember(`${roomId} ${peerId}`, peer);
      room.add(peer);
    }
    room.setRecorded(peer, 'video', camera);
    room.setRecorded(peer, 'audio', microphone);
  }

  /** Notifies a room that a member has joined from the phone network. */
  announcePhone(roomId: string, memid: string) {
    for (const { signalling } of this.#rooms.get(roomId)?.peers.values() ?? [])
      signalling?.notify('newPhone', { memid });
  }

  /** Simulates a crash: removes all peers. Their signalling URLs stay valid. */
  restart() {
    const known = [...this.#peers];
    this.#rooms.clear();
    for (const [, { signalling }] of known) signalling?.close();
    for (const [ticket, peer] of known) {
      peer.end();
      if (!peer.signalling) continue;
      const again = this.#admit(ticket, peer.room.id, peer.id);
      if (this.#lastSeen.get(peer.id) === peer) this.#lastSeen.set(peer.id, again);
    }
  }

  /** Mutes a peer if the meeting's host has requested that. A disconnected peer is notified after its reconnect. */
  mute(roomId: string, peerId: string) {
    const peer = this.#rooms.get(roomId)?.peers.get(peerId);
    if (peer) mute({ peer, relay: this.#relay, callbacks: this.callbacks });
  }

  /** Returns all peers of a member in a room, also those that haven't connected yet. */
  peersOf(roomId: string, peerId: string): Peer[] {
    return [...this.#peers.values()].filter(({ id, room }) => id === peerId && room.id === roomId);
  }

  /**
   * Removes the room of a meeting that has ended, so that the next meeting with this id gets a new one. Returns a
   * function that disconnects the remaining peers.
   */
  releaseRoom(roomId: string) {
    const room = this.#rooms.get(roomId);
    this.#rooms.delete(roomId);
    return () => {
      for (const peer of this.#peers.values()) if (peer.room === room) peer.end();
    };
  }

  /** Simulates an outage of a peer's network. */
  async dropNetwork(peerId: string, seconds: number) {
    const outage = clock.sleep(seconds * 1000, this.#abortController.signal);
    this.#outages.set(peerId, outage);
    this.#setOffline(peerId, true);
    if (!(await outage) || this.#outages.get(peerId) !== outage) return;
    this.#outages.delete(peerId);
    this.#setOffline(peerId, false);
  }

  /** Drops a part of a peer's media packets in both directions until the next call. A `lossRate` of 1 drops all. */
  loseMedia(peerId: string, lossRate: number) {
    for (const peer of this.#peers.values()) {
      if (peer.id !== peerId) continue;
      for (const id of peer.transports.values()) this.#relay.setLoss(id, lossRate);
    }
  }

  async close() {
    this.#abortController.abort();
    for (const peer of this.#peers.values()) peer.end();
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
    await this.#thread?.stop();
  }

  /** The media relay. It is started for the first room. */
  get #relay() {
    this.#thread ??= this.dependencies.startRelay((producerIds) => {
      for (const room of this.#rooms.values()) room.announceSpeakers(producerIds);
    });
    return this.#thread.relay;
  }

  #room(id: string) {
    const room = this.#rooms.get(id) ?? new Room(id, this.#relay, this.dependencies.variants);
    this.#rooms.set(id, room);
    return room;
  }

  #admit(ticket: string, roomId: string, peerId: string) {
    const peer = new Peer(peerId, this.#room(roomId));
    const onRequest = (method: string, data: unknown) => this.#respond(peer, method, data);
    const onTimeout = async () => {
      peer.end();
      // a peer that has never connected was already given the whole time by `expectConnection`
      const remainingMs = peer.signalling?.hasConnected
        ? MEMBER_TIMEOUT_MS - this.dependencies.peerTimeoutMs
        : 0;
      const isOver = await clock.sleep(remainingMs, this.#abortController.signal);
      if (isOver && this.#lastSeen.get(peerId) === peer) this.callbacks.left(roomId, peerId, 0);
    };
    const isLost = (method: string) => this.#takeFailure(method)?.delay === 0;
    peer.signalling = new Signalling(
      { onRequest, onTimeout, isLost },
      this.dependencies.peerTimeoutMs,
      peer.signal,
    );
    peer.signalling.expectConnection(MEMBER_TIMEOUT_MS);
    this.#remember(ticket, peer);
    return peer;
  }

  #remember(ticket: string, peer: Peer) {
    this.#peers.set(ticket, peer);
    peer.signal.addEventListener('abort', () => this.#peers.delete(ticket));
  }

  async #connect(request: IncomingMessage, socket: Duplex, head: Buffer) {
    socket.on('error', () => socket.destroy());
    const { pathname, searchParams } = new URL(request.url ?? '', 'ws://localhost');
    const peerId = searchParams.get('peerId') ?? '';
    await this.#outages.get(peerId);
    this.#sockets.handleUpgrade(request, socket, head, (open) => {
      if (this.#takeFailure('connect')) return open.close();
      const peer = this.#peers.get(pathname.split('/')[2] ?? '');
      if (!peer?.signalling || peer.id !== peerId || peer.room.id !== searchParams.get('roomId'))
        return reject(open);
      this.#lastSeen.set(peerId, peer);
      peer.isFirefox = /Firefox/.test(request.headers['user-agent'] ?? '');
      peer.signalling.attach(open, socket);
      peer.room.resume(peer);
    });
  }

  async #respond(peer: Peer, method: string, data: unknown) {
    if (!Object.hasOwn(requests, method) || peer.signal.aborted) return undefined;
    const failure = this.#takeFailure(method);
    if (failure && !failure.silent && !failure.delay) return undefined;
    if (this.#isRejectedByVariant(peer, method, data)) return undefined;
    const request = requests[method as keyof typeof requests];
    const { success, output } = v.safeParse(request.data, data);
    if (!success) return undefined;
    const handle = () => request.respond({ peer, relay: this.#relay, callbacks: this.callbacks }, output);
    if (method === 'leave' && this.#isStillListed(peer)) return this.#leaveLate(peer, handle);
    const response = await handle();
    if (failure?.delay) await clock.sleep(failure.delay, peer.signal);
    return failure?.silent ? new Promise<never>(() => {}) : response;
  }

  /** Returns whether a variant of the SFU rejects a valid request. */
  #isRejectedByVariant(peer: Peer, method: string, data: unknown) {
    const { variants } = this.dependencies;
    if (method === 'join' && this.#isStillListed(peer)) return true;
    const { producerId = '' } = data as { producerId?: string };
    const isMicrophone = peer.publications.get(producerId)?.kind === 'audio';
    return variants.has('pausedMicrophones') && method === 'closeProducer' && isMicrophone;
  }

  /** With the variant `exclusivePeer`, closes all connections of the member some time after the response. */
  #leaveLate({ id, room }: Peer, leave: () => unknown) {
    const removeAll = () => {
      for (const peer of this.peersOf(room.id, id)) peer.end();
      leave();
    };
    clock.after(REMOVAL_DELAY_MS, removeAll, this.#abortController.signal);
    return {};
  }

  /** With the variant `exclusivePeer`: the member is still in the room with an older connection. */
  #isStillListed(peer: Peer) {
    const former = peer.room.peers.get(peer.id);
    return this.dependencies.variants.has('exclusivePeer') && former !== undefined && former !== peer;
  }

  #takeFailure(method: string) {
    const failure = this.failures.find((one) => one.method === method && one.times > 0);
    if (failure) failure.times--;
    return failure;
  }

  #setOffline(peerId: string, offline: boolean) {
    for (const peer of this.#peers.values()) if (peer.id === peerId) peer.signalling?.setOffline(offline);
    this.loseMedia(peerId, offline ? 1 : 0);
  }
}

/**
 * Opens the connection and closes it with "conferenceReleased", because a browser doesn't tell a page why a connection
 * failed.
 */
function reject(socket: WebSocket) {
  socket.on('error', () => socket.terminate());
  socket.send(JSON.stringify({ notification: true, method: 'conferenceReleased', data: {} }));
  socket.close();
}
