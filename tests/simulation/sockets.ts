import { EventEmitter } from 'node:events';
import type { Link, Network } from './Network';

/** The pauses after which the system repeats a connection attempt. */
const RETRY_DELAYS_MS = [1000, 2000, 4000, 8000, 16_000];
/** The status code of a page that the user has closed. */
const GOING_AWAY = 1001;

/** Simulates a browser's `WebSocket` to the service or the SFU. */
export class Socket {
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  readyState = 0;
  onopen?: (() => void) | null;
  onclose?: (() => void) | null;
  onmessage?: ((event: { data: string }) => void) | null;
  readonly part: Link;
  /** The service has accepted the connection. The page learns that a moment later. */
  isAccepted = false;
  #stopConnecting = () => {};
  #serverEnd?: ServerEnd;
  /** The connection seems open, but all messages get lost. */
  isDead = false;

  /** `server` is the HTTP server of the service. */
  constructor(
    url: string,
    readonly network: Network,
    server: EventEmitter,
  ) {
    network.sockets.add(this);
    this.part = url.includes('/sfu/') ? 'sfu' : 'service';
    void this.#connect(new URL(url), server);
  }

  async #connect({ pathname, search }: URL, server: EventEmitter) {
    const { device, connecting } = this.network;
    const own = new Promise<void>((done) => {
      this.#stopConnecting = done;
    });
    this.network.connecting = Promise.all([connecting, own]);
    await connecting;
    // one round trip for TCP and one for TLS, and half of one for the request
    await device.sleep(20 + 5 * this.network.delay(this.part));
    for (const pause of RETRY_DELAYS_MS) if (this.network.isInterrupted(this.part)) await device.sleep(pause);
    if (this.readyState > 1) return;
    if (this.network.isInterrupted(this.part)) return this.end();
    const connection = Object.assign(new EventEmitter(), {
      destroy() {},
      cork() {},
      uncork() {},
      end: () => this.end(),
      open: () => {
        this.#serverEnd = new ServerEnd(this);
        this.#serverEnd.opened();
        return this.#serverEnd;
      },
    });
    server.emit('upgrade', { url: pathname + search, headers: {} }, connection, null);
  }

  open() {
    if (this.readyState > 0) return false;
    this.readyState = 1;
    this.#stopConnecting();
    this.onopen?.();
    return true;
  }

  receive(data: string) {
    if (this.readyState === 1) this.onmessage?.({ data });
  }

  send(data: string) {
    if (this.readyState === 1) this.#serverEnd?.receive(data);
  }

  /**
   * `code` tells the service whether the user has closed the page. Chromium sends the same if the page closes a socket
   * before it learns that it is open.
   */
  close(code = this.readyState === Socket.CONNECTING && this.isAccepted ? GOING_AWAY : undefined) {
    if (this.readyState > 1) return;
    this.#serverEnd?.closedByBrowser(code);
    this.end();
  }

  end() {
    this.network.sockets.delete(this);
    if (this.readyState > 1) return;
    this.readyState = 3;
    this.#stopConnecting();
    this.onclose?.();
  }

  /** Breaks the connection, which both ends notice. */
  break() {
    this.isDead = true;
    this.#serverEnd?.lost();
    this.network.device.take(() => this.end());
  }
}

/** The service's end of a connection, with the interface of the library `ws`. */
class ServerEnd extends EventEmitter {
  readonly bufferedAmount = 0;
  #isOpen = true;
  readonly #toBrowser: (deliver: () => void) => void;
  readonly #toService: (deliver: () => void) => void;

  constructor(private readonly browserEnd: Socket) {
    super();
    const { network, part } = browserEnd;
    const [there, back] = [network.orderedChannel(part), network.orderedChannel(part)];
    const unlessDead = (deliver: () => void) => () => void (browserEnd.isDead || deliver());
    this.#toBrowser = (deliver) => back(() => network.device.take(unlessDead(deliver)));
    this.#toService = (deliver) => there(unlessDead(deliver));
  }

  opened() {
    this.#toBrowser(() => {
      this.browserEnd.isAccepted = true;
    });
    this.#toBrowser(() => this.browserEnd.open() || this.closedByBrowser());
  }

  receive(data: string) {
    this.#toService(() => this.#isOpen && this.emit('message', data, false));
  }

  send(data: string | Buffer) {
    if (!this.#isOpen) return;
    const { browserEnd } = this;
    const sendToBrowser = (text: string) => this.#toBrowser(() => browserEnd.receive(text));
    if (browserEnd.part === 'sfu') return sendToBrowser(String(data));
    for (const message of JSON.parse(String(data)))
      browserEnd.network.push(message, () => sendToBrowser(JSON.stringify([message])), browserEnd);
  }

  ping(data: string) {
    const answer = () => this.#toService(() => this.#isOpen && this.emit('pong', data));
    if (this.#isOpen) this.#toBrowser(() => this.browserEnd.readyState === 1 && answer());
  }

  close() {
    if (!this.#isOpen) return;
    this.#toBrowser(() => {
      this.browserEnd.end();
      this.closedByBrowser();
    });
  }

  terminate() {
    this.lost();
    this.#toBrowser(() => this.browserEnd.end());
  }

  closedByBrowser(code?: number) {
    this.#toService(() => this.lost(code));
  }

  lost(code = 1006) {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    queueMicrotask(() => this.emit('close', code));
  }

  pause() {}
  resume() {}
}

/** Replaces the `WebSocketServer` of the service, and accepts connections of `Socket`s. */
export class SocketServer {
  readonly clients = new Set();
  handleUpgrade(
    _request: unknown,
    connection: { open(): unknown },
    _head: unknown,
    done: (open: unknown) => void,
  ) {
    done(connection.open());
  }
  close() {}
}
