import { EventEmitter } from 'node:events';
import type { Link, Network } from './Network';

/** Pauses after which the system tries to connect once more. */
const TRIES = [1000, 2000, 4000, 8000, 16_000];

/** The browser's end of a connection to the service or its SFU. */
export class Socket {
  static readonly OPEN = 1;
  readyState = 0;
  onopen?: (() => void) | null;
  onclose?: (() => void) | null;
  onmessage?: ((event: { data: string }) => void) | null;
  readonly part: Link;
  #far?: FarEnd;
  /** Seems open, and carries nothing any more. */
  isDead = false;

  /** `server` is that of the service. */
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
    const { device } = this.network;
    // there and back for the connection and for its keys, and there for what is asked
    await device.sleep(20 + 5 * this.network.delay(this.part));
    for (const pause of TRIES) if (this.network.isAway(this.part)) await device.sleep(pause);
    if (this.readyState > 1) return;
    if (this.network.isAway(this.part)) return this.end();
    const connection = Object.assign(new EventEmitter(), {
      destroy() {},
      cork() {},
      uncork() {},
      end: () => this.end(),
      open: () => {
        this.#far = new FarEnd(this);
        this.#far.opened();
        return this.#far;
      },
    });
    server.emit('upgrade', { url: pathname + search }, connection, null);
  }

  open() {
    if (this.readyState > 0) return false;
    this.readyState = 1;
    this.onopen?.();
    return true;
  }

  take(data: string) {
    if (this.readyState === 1) this.onmessage?.({ data });
  }

  send(data: string) {
    if (this.readyState === 1) this.#far?.hear(data);
  }

  /** `code` tells the service whether the user has closed the window. */
  close(code?: number) {
    if (this.readyState > 1) return;
    this.#far?.left(typeof code === 'number' ? code : undefined);
    this.end();
  }

  /** Whoever has closed it themselves listens no more. */
  end() {
    this.network.sockets.delete(this);
    if (this.readyState > 1) return;
    this.readyState = 3;
    this.onclose?.();
  }

  /** Both ends learn that the connection is broken. */
  break() {
    this.isDead = true;
    this.#far?.lost();
    this.network.device.take(() => this.end());
  }
}

/** The service's end, as the library of its sockets has it. */
class FarEnd extends EventEmitter {
  readonly bufferedAmount = 0;
  #isOpen = true;
  readonly #toBrowser: (deliver: () => void) => void;
  readonly #toService: (deliver: () => void) => void;

  constructor(private readonly near: Socket) {
    super();
    const { network, part } = near;
    const [there, back] = [network.orderedChannel(part), network.orderedChannel(part)];
    const ifAlive = (deliver: () => void) => () => void (near.isDead || deliver());
    this.#toBrowser = (deliver) => back(() => network.device.take(ifAlive(deliver)));
    this.#toService = (deliver) => there(ifAlive(deliver));
  }

  opened() {
    this.#toBrowser(() => this.near.open() || this.left());
  }

  hear(data: string) {
    this.#toService(() => this.#isOpen && this.emit('message', data, false));
  }

  send(data: string | Buffer) {
    if (!this.#isOpen) return;
    const { near } = this;
    const carry = (text: string) => this.#toBrowser(() => near.take(text));
    if (near.part === 'sfu') return carry(String(data));
    for (const message of JSON.parse(String(data)))
      near.network.push(message, () => carry(JSON.stringify([message])), near);
  }

  ping(data: string) {
    const answer = () => this.#toService(() => this.#isOpen && this.emit('pong', data));
    if (this.#isOpen) this.#toBrowser(() => this.near.readyState === 1 && answer());
  }

  close() {
    if (!this.#isOpen) return;
    this.#toBrowser(() => {
      this.near.end();
      this.left();
    });
  }

  terminate() {
    this.lost();
    this.#toBrowser(() => this.near.end());
  }

  /** The browser has closed its end. */
  left(code?: number) {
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

/** Takes connections from `Socket`s. */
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
