import type { Server } from 'node:http';
import * as v from 'valibot';
import type { WebSocket, WebSocketServer } from 'ws';
import { clock } from '../src/core/clock';
import { type Dependencies, defaultDependencies } from './dependencies';
import type { PushMessage } from './Store';
import type { Claims } from './tokens';
import type { Variants } from './variants';

/** What a member says of itself: it is here again, or leaves. */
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

export interface PushHost {
  /** Throws when the token does not hold (any more). */
  identify(token: string): Claims;
  connected(session: string): void;
  /** `closed`: the client's window was closed, and did not just lose its connection. */
  disconnected(session: string, closed: boolean): void;
  notice(session: string, notice: Notice): void;
}

const windowClosed = 1001;
/** Bytes that may wait for a slow client: it comes back and asks for what it missed. */
const mostWaiting = 16_000_000;

/** The push channel: one socket for each sign-in on a device. */
export class Push {
  #server: WebSocketServer;
  #sockets = new Map<string, Set<WebSocket>>();
  /** Who has no network now, and whether something was lost by that. */
  #outages = new Map<string, { hasLost: boolean }>();
  /** The line on which each sign-in was the last to say that it is in a room. */
  #joined = new Map<string, WebSocket>();
  /** The latest connection of each sign-in, also after it was lost. */
  #latest = new Map<string, WebSocket>();
  #abortController = new AbortController();
  #messages: string[] = [];
  /** Which messages each sign-in is about to get. */
  #outbox = new Map<string, number[]>();
  #sid = '';
  #variants: Variants;

  constructor(
    server: Server,
    host: PushHost,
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
        const who = new URLSearchParams(query);
        claims = host.identify(who.get('token') ?? '');
        if (who.get('userid') !== String(claims.user)) throw new Error('another user');
      } catch {
        socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n');
        return;
      }
      if (variants.has('oneLine')) this.disconnect(claims.session);
      this.#server.handleUpgrade(request, socket, head, (open) => this.#opened(open, claims.session, host));
    });
  }

  #opened(socket: WebSocket, session: string, host: PushHost) {
    const sockets = this.#sockets.get(session) ?? new Set();
    this.#sockets.set(session, sockets.add(socket));
    this.#latest.set(session, socket);
    socket.on('error', () => socket.terminate());
    socket.on('message', (data, binary) => {
      if (binary || this.#isLost(session)) return;
      const { success, output } = v.safeParse(Notice, String(data));
      if (!success) return;
      if (output.minfo === 'join') this.#joined.set(session, socket);
      host.notice(session, output);
    });
    socket.on('close', (code) => {
      sockets.delete(socket);
      if (sockets.size) return;
      this.#sockets.delete(session);
      this.#joined.delete(session);
      // after a reload, the connection of the previous page may close late
      host.disconnected(session, code === windowClosed && socket === this.#latest.get(session));
    });
    host.connected(session);
  }

  isConnected(session: string) {
    return this.#sockets.has(session);
  }

  /** Whether what is sent now arrives, as far as anybody can tell. */
  reaches(session: string) {
    return this.isConnected(session) && !this.#outages.has(session);
  }

  /** What is sent to or by somebody meanwhile never arrives. A connection that lost something breaks in the end. */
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
    if (!this.#messages.length) {
      setImmediate(() => this.#flush());
      this.#sid = message.sid;
    }
    if (this.#variants.has('sameSid')) message.sid = this.#sid;
    const which = this.#messages.push(JSON.stringify(message)) - 1;
    for (const session of sessions) {
      if (!this.#sockets.has(session) || this.#isLost(session)) continue;
      const waiting = this.#outbox.get(session);
      if (waiting) waiting.push(which);
      else this.#outbox.set(session, [which]);
    }
  }

  /** What happens at one time goes out in one frame, which is made once for all who get the same. */
  #flush() {
    const frames = new Map<string, Buffer>();
    for (const [session, waiting] of this.#outbox) {
      const key = String(waiting);
      const frame = frames.get(key) ?? Buffer.from(`[${waiting.map((which) => this.#messages[which])}]`);
      frames.set(key, frame);
      for (const socket of this.#sockets.get(session) ?? []) {
        if (this.#variants.has('joinedLine') && socket !== this.#joined.get(session)) continue;
        if (socket.bufferedAmount > mostWaiting) socket.terminate();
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
