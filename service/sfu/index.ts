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
import { requests, silence } from './requests';
import type { SfuHost } from './SfuHost';
import { Signalling } from './Signalling';

export type { MediaStatus, SfuHost } from './SfuHost';

/** What was ordered to fail: the next requests or notices of a method, or `connect`, which then closes at once. */
export interface Failure {
  method: string;
  /** The requests are done, and only their answers get lost. */
  silent: boolean;
  /** The requests are done, and their answers come so much later. */
  delay: number;
  times: number;
}

/** Whom nobody has heard for so long is out, however soon the SFU has forgotten them. */
const MEMBER_TIMEOUT_MS = 120_000;
/** With the variant `keptPeer`: from the response to "leave" until all connections of the member are closed. */
const REMOVAL_DELAY_MS = 300;

/** Signalling and media relay of all rooms; takes the upgrade requests below `/sfu/` of `server`. */
export class Sfu {
  /** Refuses requests, answers them late or not at all, and loses notices. */
  failures: Failure[] = [];
  #sockets: WebSocketServer;
  #rooms = new Map<string, Room>();
  /** Everybody who got an address, by its ticket. */
  #peers = new Map<string, Peer>();
  /** As whom everybody has last connected. */
  #lastSeen = new Map<string, Peer>();
  /** The peers whose network is gone, with the wait for its return. */
  #outages = new Map<string, Promise<boolean>>();
  #thread?: ReturnType<Dependencies['startRelay']>;
  #abortController = new AbortController();

  constructor(
    private server: Server,
    private host: SfuHost,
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

  /** The signalling address for one peer of one room; nobody else can use it. */
  address(roomId: string, peerId: string): string {
    const ticket = randomBytes(24).toString('base64url');
    this.#admit(ticket, roomId, peerId);
    return `ws://localhost:${(this.server.address() as AddressInfo).port}/sfu/${ticket}`;
  }

  /**
   * Puts a member of a test crowd into a room, or changes what it does there: a camera shows a moving picture,
   * with an open microphone it speaks now and then.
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

  /** Somebody has come into a room by way of the phone network. */
  tellPhone(roomId: string, memid: string) {
    for (const { line } of this.#rooms.get(roomId)?.peers.values() ?? []) line?.notify('newPhone', { memid });
  }

  /** As after a crash: everybody is forgotten, while the old addresses still let people in. */
  restart() {
    const known = [...this.#peers];
    this.#rooms.clear();
    for (const [, { line }] of known) line?.close();
    for (const [ticket, peer] of known) {
      peer.end();
      if (!peer.line) continue;
      const again = this.#admit(ticket, peer.room.id, peer.id);
      if (this.#lastSeen.get(peer.id) === peer) this.#lastSeen.set(peer.id, again);
    }
  }

  /** The host has muted a peer: nobody hears it any more, and it is told so, on its next line if need be. */
  silence(roomId: string, peerId: string) {
    const peer = this.#rooms.get(roomId)?.peers.get(peerId);
    if (peer) silence({ peer, relay: this.#relay, host: this.host });
  }

  /** What somebody has in a room now, and every address that they got there: who leaves it ends them. */
  peersOf(roomId: string, peerId: string): Peer[] {
    return [...this.#peers.values()].filter(({ id, room }) => id === peerId && room.id === roomId);
  }

  /**
   * The meeting has ended: the next one with this id gets a room of its own. Answers how to disconnect whoever is still
   * in the old one.
   */
  releaseRoom(roomId: string) {
    const room = this.#rooms.get(roomId);
    this.#rooms.delete(roomId);
    return () => {
      for (const peer of this.#peers.values()) if (peer.room === room) peer.end();
    };
  }

  /** Drops a peer's frames and packets for some seconds, as a bad network does. */
  async dropNetwork(peerId: string, seconds: number) {
    const outage = clock.sleep(seconds * 1000, this.#abortController.signal);
    this.#outages.set(peerId, outage);
    this.#setOffline(peerId, true);
    if (!(await outage) || this.#outages.get(peerId) !== outage) return;
    this.#outages.delete(peerId);
    this.#setOffline(peerId, false);
  }

  /** Loses this share of a peer's packets each way, until told otherwise. */
  loseMedia(peerId: string, share: number) {
    for (const peer of this.#peers.values()) {
      if (peer.id !== peerId) continue;
      for (const id of peer.transports.values()) this.#relay.setLoss(id, share);
    }
  }

  async close() {
    this.#abortController.abort();
    for (const peer of this.#peers.values()) peer.end();
    for (const socket of this.#sockets.clients) socket.terminate();
    this.#sockets.close();
    await this.#thread?.stop();
  }

  /** The relay starts with the first room: a service without meetings needs none. */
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
    const onRequest = (method: string, data: unknown) => this.#answer(peer, method, data);
    const onGone = async () => {
      peer.end();
      // a peer that has never connected had the whole time for that
      const left = peer.line?.hasConnected ? MEMBER_TIMEOUT_MS - this.dependencies.peerTimeoutMs : 0;
      const isOver = await clock.sleep(left, this.#abortController.signal);
      if (isOver && this.#lastSeen.get(peerId) === peer) this.host.left(roomId, peerId, 0);
    };
    const isLost = (method: string) => this.#failure(method)?.delay === 0;
    peer.line = new Signalling({ onRequest, onGone, isLost }, this.dependencies.peerTimeoutMs, peer.signal);
    peer.line.await(MEMBER_TIMEOUT_MS);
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
      if (this.#failure('connect')) return open.close();
      const peer = this.#peers.get(pathname.split('/')[2] ?? '');
      if (!peer?.line || peer.id !== peerId || peer.room.id !== searchParams.get('roomId'))
        return turnAway(open);
      this.#lastSeen.set(peerId, peer);
      peer.line.attach(open, socket);
      peer.room.offerAgain(peer);
    });
  }

  async #answer(peer: Peer, method: string, data: unknown) {
    if (!Object.hasOwn(requests, method) || peer.signal.aborted) return undefined;
    const failure = this.#failure(method);
    if (failure && !failure.silent && !failure.delay) return undefined;
    if (this.#refusesAnyway(peer, method, data)) return undefined;
    if (method === 'leave' && this.#isKept(peer)) {
      const { id, room } = peer;
      const removeAll = () => this.peersOf(room.id, id).map((one) => one.end());
      clock.after(REMOVAL_DELAY_MS, removeAll, this.#abortController.signal);
      return {};
    }
    const request = requests[method as keyof typeof requests];
    const { success, output } = v.safeParse(request.data, data);
    if (!success) return undefined;
    const answer = await request.answer({ peer, relay: this.#relay, host: this.host }, output);
    if (failure?.delay) await clock.sleep(failure.delay, peer.signal);
    return failure?.silent ? new Promise<never>(() => {}) : answer;
  }

  /** What is no fault of the client, and refused by another SFU. */
  #refusesAnyway(peer: Peer, method: string, data: unknown) {
    const { variants } = this.dependencies;
    if (method === 'join' && this.#isKept(peer)) return true;
    const { producerId = '' } = data as { producerId?: string };
    const isMicrophone = peer.publications.get(producerId)?.kind === 'audio';
    return variants.has('pausedMicrophones') && method === 'closeProducer' && isMicrophone;
  }

  /** The SFU still has this member on an older connection, and accepts no other until they leave. */
  #isKept(peer: Peer) {
    const former = peer.room.peers.get(peer.id);
    return this.dependencies.variants.has('exclusivePeer') && former !== undefined && former !== peer;
  }

  #failure(method: string) {
    const failure = this.failures.find((one) => one.method === method && one.times > 0);
    if (failure) failure.times--;
    return failure;
  }

  #setOffline(peerId: string, offline: boolean) {
    for (const peer of this.#peers.values()) if (peer.id === peerId) peer.line?.setOffline(offline);
    this.loseMedia(peerId, offline ? 1 : 0);
  }
}

/** A browser does not tell the page why no socket opened, so it opens and says that there is no such meeting any more. */
function turnAway(socket: WebSocket) {
  socket.on('error', () => socket.terminate());
  socket.send(JSON.stringify({ notification: true, method: 'conferenceReleased', data: {} }));
  socket.close();
}
