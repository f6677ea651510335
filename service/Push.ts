import type { Server } from 'node:http';
import * as v from 'valibot';
import type { WebSocket, WebSocketServer } from 'ws';
import { clock } from '../src/core/clock';
import { type Dependencies, defaultDependencies } from './dependencies';
import type { PushMessage } from './Store';
import type { Claims } from './tokens';
import type { Variants } from './variants';

/** A message with which a client tells that it has joined or left a room. */
const Notice = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({
    touuid: v.string(),
    tomemid: v.string(),
    tomemtype: v.optional(v.number()),
    minfo: v.picklist(['join', 'leave']),
  }),
);
type Notice = v.InferOutput<typeof Notice>;

export interface PushCallbacks {
  /** Throws if the token is invalid or has expired. */
  identify(token: string): Claims;
  connected(session: string): void;
  /** The last connection of a session has ended. `closed`: the user has closed the window or left the page. */
  disconnected(session: string, closed: boolean): void;
  notice(session: string, notice: Notice): void;
}

/** The WebSocket status code of a browser that closes or reloads the page. */
const GOING_AWAY = 1001;
/** The connection of a client that is slower than this is closed. It reconnects and fetches what it missed. */
const MAX_BUFFERED_BYTES = 16_000_000;

/** The push channel. A session lasts from signing in to signing out, and may have several WebSocket connections. */
export class Push {
  #server: WebSocketServer;
  #sockets = new Map<string, Set<WebSocket>>();
  /** The sessions whose network is interrupted by `/dev/network`, and whether a message was lost. */
  #outages = new Map<string, { hasLost: boolean }>();
  /** The connection on which each session sent "join" last. */
  #joined = new Map<string, WebSocket>();
  /** The latest connection of each session, also after it was lost. */
  #latest = new Map<string, WebSocket>();
  #abortController = new AbortController();
  #messages: string[] = [];
  /** For each session, the indexes in `#messages` of those that its next WebSocket frame will contain. */
  #outbox = new Map<string, number[]>();
  #variants: Variants;

  constructor(
    server: Server,
    callbacks: PushCallbacks,
    { WebSocketServer, variants }: Dependencies = defaultDependencies,
  ) {
    this.#variants = variants;
    this.#server = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 });
    server.on('upgrade', (request, socket, head) => {
      socket.on('error', () => socket.destroy());
      const [path = '', query] = (request.url ?? '').split('?');
      if (path !== '/wss') {
        if (!path.startsWith('/sfu/')) socket.destroy();
        return;
      }
      let claims: Claims;
      try {
        const parameters = new URLSearchParams(query);
        claims = callbacks.identify(parameters.get('token') ?? '');
        if (parameters.get('userid') !== String(claims.user)) throw new Error('another user');
      } catch {
        socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n');
        return;
      }
      if (variants.has('oneConnection')) this.disconnect(claims.session);
      this.#server.handleUpgrade(request, socket, head, (open) =>
        this.#opened(open, claims.session, callbacks),
      );
    });
  }

  #opened(socket: WebSocket, session: string, callbacks: PushCallbacks) {
    const sockets = this.#sockets.get(session) ?? new Set();
    this.#sockets.set(session, sockets.add(socket));
    this.#latest.set(session, socket);
    socket.on('error', () => socket.terminate());
    socket.on('message', (data, binary) => {
      if (binary || this.#isLost(session)) return;
      const { success, output } = v.safeParse(Notice, String(data));
      if (!success) return;
      if (output.minfo === 'join') this.#joined.set(session, socket);
      callbacks.notice(session, output);
    });
    socket.on('close', (code) => {
      sockets.delete(socket);
      if (sockets.size) return;
      this.#sockets.delete(session);
      this.#joined.delete(session);
      // after a reload, the connection of the previous page may close late
      callbacks.disconnected(session, code === GOING_AWAY && socket === this.#latest.get(session));
    });
    callbacks.connected(session);
  }

  isConnected(session: string) {
    return this.#sockets.has(session);
  }

  /** Whether a message that is sent now arrives. */
  reaches(session: string) {
    return this.isConnected(session) && !this.#outages.has(session);
  }

  /** Drops all messages to and from a session for some seconds. If any was lost, its connections are closed then. */
  async dropNetwork(session: string, seconds: number) {
    const outage = { hasLost: this.#outages.get(session)?.hasLost ?? false };
    this.#outages.set(session, outage);
    const isOver = await clock.sleep(seconds * 1000, this.#abortController.signal);
    if (!isOver || this.#outages.get(session) !== outage) return;
    this.#outages.delete(session);
    if (outage.hasLost) for (const socket of this.#sockets.get(session) ?? []) socket.terminate();
  }

  #isLost(session: string): boolean {
    const outage = this.#outages.get(session);
    if (outage) outage.hasLost = true;
    return outage !== undefined;
  }

  send(sessions: Iterable<string>, message: PushMessage) {
    if (!this.#messages.length) setImmediate(() => this.#flush());
    const index = this.#messages.push(JSON.stringify(message)) - 1;
    for (const session of sessions) {
      if (!this.#sockets.has(session) || this.#isLost(session)) continue;
      const queuedIndexes = this.#outbox.get(session);
      if (queuedIndexes) queuedIndexes.push(index);
      else this.#outbox.set(session, [index]);
    }
  }

  /** Sends all queued messages in one frame. Clients that get the same messages share the serialized frame. */
  #flush() {
    const frames = new Map<string, Buffer>();
    for (const [session, waiting] of this.#outbox) {
      const key = String(waiting);
      const frame = frames.get(key) ?? Buffer.from(`[${waiting.map((which) => this.#messages[which])}]`);
      frames.set(key, frame);
      for (const socket of this.#sockets.get(session) ?? []) {
        if (this.#variants.has('latestJoinOnly') && socket !== this.#joined.get(session)) continue;
        if (socket.bufferedAmount > MAX_BUFFERED_BYTES) socket.terminate();
        else socket.send(frame, { binary: false });
      }
    }
    this.#outbox.clear();
    this.#messages = [];
  }

  disconnect(session: string) {
    for (const socket of this.#sockets.get(session) ?? []) socket.close(1000);
  }

  close() {
    this.#abortController.abort();
    for (const socket of this.#server.clients) socket.terminate();
    this.#server.close();
  }
}
