import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { clock } from '../../src/core/clock';
import { type Notices, readFrame, type ServerRequests } from '../../src/media/protocol';

const PING_INTERVAL_MS = 5000;
const MAX_UNANSWERED_PINGS = 3;

interface Handlers {
  /** Returns `undefined` to reject the request. */
  onRequest(method: string, data: unknown): Promise<object | undefined>;
  /** The peer didn't reconnect in time. */
  onTimeout(): void;
  /** Whether a test wants this notification or request to get lost. */
  isLost(method: string): boolean;
}

/** Exchanges requests and notifications with one peer. After a reconnect, it repeats what may have been lost. */
export class Signalling {
  #socket?: WebSocket;
  /** The TCP connection of the socket. */
  #connection?: Duplex;
  /** Whether the peer has ever connected. */
  hasConnected = false;
  #offline = false;
  #requestCount = 0;
  #pending = new Map<number, (accepted: boolean) => void>();
  /** Notifications that the peer may not have received. */
  #unconfirmed: { number: number; text: string }[] = [];
  #notificationCount = 0;
  #cancelTimeout = () => {};

  /** After a disconnect, waits `reconnectTimeoutMs` for the peer. Ends with `abortSignal`. */
  constructor(
    private handlers: Handlers,
    private reconnectTimeoutMs: number,
    private abortSignal: AbortSignal,
  ) {}

  /** Continues with this socket, and closes the previous one. */
  attach(socket: WebSocket, connection: Duplex) {
    this.close();
    this.#cancelTimeout();
    this.hasConnected = true;
    this.#socket = socket;
    this.#connection = connection;
    const whileOpen = new AbortController();
    let unanswered = 0;
    clock.every(
      PING_INTERVAL_MS,
      () => {
        if (this.#offline) return;
        if (unanswered++ < MAX_UNANSWERED_PINGS) socket.ping(String(this.#notificationCount));
        else socket.terminate();
      },
      whileOpen.signal,
    );
    socket.on('pong', (confirmed) => {
      unanswered = 0;
      this.#unconfirmed = this.#unconfirmed.filter(({ number }) => number > Number(confirmed));
    });
    socket.on('message', (text) => this.#receive(socket, String(text)));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      whileOpen.abort();
      if (this.#socket !== socket) return;
      this.#forget();
      this.expectConnection(this.reconnectTimeoutMs);
    });
    for (const { text } of this.#unconfirmed) socket.send(text);
  }

  /** Calls `onTimeout` if the peer doesn't connect within `ms`. */
  expectConnection(ms: number) {
    this.#cancelTimeout = clock.after(ms, this.handlers.onTimeout, this.abortSignal);
  }

  notify<Method extends keyof Notices>(method: Method, data: Notices[Method]) {
    if (this.handlers.isLost(method)) return;
    const write = (method: string, data: object) => JSON.stringify({ notification: true, method, data });
    const text = write(method, data);
    // a peer that joins again cancels its earlier "peerClosed", which would end its new streams if it were repeated
    const outdated = method === 'newPeer' && write('peerClosed', { peerId: (data as Notices['newPeer']).id });
    this.#unconfirmed = this.#unconfirmed.filter((notice) => notice.text !== outdated);
    // "activeSpeaker" isn't sent again after a reconnect, because the next one follows soon
    if (method !== 'activeSpeaker') this.#unconfirmed.push({ number: ++this.#notificationCount, text });
    this.#socket?.send(text);
  }

  /** Returns whether the peer has accepted the request. If the socket is lost before the response, that is `false`. */
  request<Method extends keyof ServerRequests>(
    method: Method,
    data: ServerRequests[Method],
  ): Promise<boolean> {
    return new Promise((resolve) => {
      if (!this.#socket || this.handlers.isLost(method)) return resolve(false);
      const id = ++this.#requestCount;
      this.#pending.set(id, resolve);
      this.#socket.send(JSON.stringify({ request: true, id, method, data }));
    });
  }

  /** Simulates an outage of the peer's network: data in both directions is delivered when it ends. */
  setOffline(offline: boolean) {
    if (offline === this.#offline) return;
    this.#offline = offline;
    if (offline) {
      this.#socket?.pause();
      this.#connection?.cork();
    } else {
      this.#socket?.resume();
      this.#connection?.uncork();
    }
  }

  close() {
    this.setOffline(false);
    const socket = this.#socket;
    this.#forget();
    socket?.close();
  }

  #forget() {
    this.#socket = undefined;
    for (const resolve of this.#pending.values()) resolve(false);
    this.#pending.clear();
  }

  async #receive(socket: WebSocket, text: string) {
    const frame = readFrame(text);
    // ignores late frames of a replaced socket, because the peer doesn't expect responses to them
    if (!frame || 'notification' in frame || socket !== this.#socket) return;
    if ('response' in frame) {
      this.#pending.get(frame.id)?.('ok' in frame);
      this.#pending.delete(frame.id);
      return;
    }
    const { id, method, data } = frame;
    const response = await this.handlers
      .onRequest(method, data)
      .catch((error) => console.error(method, error));
    const result = response
      ? { ok: true, data: response }
      : { errorCode: 400, errorReason: `${method} was rejected` };
    socket.send(JSON.stringify({ response: true, id, ...result }));
  }
}
