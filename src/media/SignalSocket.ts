import { clock } from '../core/clock';
import { logger } from '../core/log';
import { failed, ok, type Result } from '../core/result';
import { readFrame, SUBPROTOCOL } from './protocol';

const log = logger('SignalSocket');

/** The error code of a request without a response. */
export const NO_RESPONSE = 0;

/** Why a request failed: the SFU rejected it, or didn't respond. */
export interface SignalFailure {
  code: number;
  reason: string;
}
type Response = Result<unknown, SignalFailure>;

interface Handlers {
  /** The open connection was closed, but not by `close`. */
  onLost(): void;
  /** `accept` sends the response. Without it, the SFU gets none. */
  onRequest(method: string, data: unknown, accept: () => void): void;
  onNotification(method: string, data: unknown): void;
}

/** One WebSocket connection to the SFU. It assigns each response to its request. */
export class SignalSocket {
  /** Resolves to whether the connection was opened. */
  readonly opened: Promise<boolean>;
  readonly closed: Promise<void>;
  /** The SFU has sent something. `SignalClient` resets this before it waits again. */
  hasReceived = false;
  readonly #socket: WebSocket;
  readonly #pending = new Map<number, (response: Response) => void>();
  #settleOpened!: (opened: boolean) => void;
  #settleClosed!: () => void;

  constructor(
    url: string,
    private handlers: Handlers,
  ) {
    this.opened = new Promise((settle) => {
      this.#settleOpened = settle;
    });
    this.closed = new Promise((settle) => {
      this.#settleClosed = settle;
    });
    this.#socket = new WebSocket(url, SUBPROTOCOL);
    this.#socket.onopen = () => this.#settleOpened(true);
    this.#socket.onmessage = ({ data }) => this.#receive(data);
    this.#socket.onclose = () => {
      this.close();
      this.opened.then((opened) => opened && handlers.onLost());
    };
  }

  get isOpen() {
    return this.#socket.readyState === WebSocket.OPEN;
  }

  request(method: string, data: object): Promise<Response> {
    return new Promise((resolve) => {
      if (!this.isOpen) {
        return resolve(failed({ code: NO_RESPONSE, reason: 'not connected' }));
      }
      const id = this.#freeId();
      const timeoutMs = Math.trunc(1500 * (15 + 0.1 * this.#pending.size));
      const settle = (response: Response) => {
        this.#pending.delete(id);
        cancelTimeout();
        resolve(response);
      };
      const cancelTimeout = clock.after(timeoutMs, () =>
        settle(failed({ code: NO_RESPONSE, reason: 'request timeout' })),
      );
      this.#pending.set(id, settle);
      this.#send({ request: true, id, method, data });
    });
  }

  /**
   * Closes the connection. Pending requests fail, and the handlers are not called any more. In contrast to a push socket,
   * one that is still connecting is closed at once, so that the next one doesn't have to wait for it.
   */
  close() {
    this.#socket.onopen = this.#socket.onmessage = this.#socket.onclose = null;
    this.#socket.close();
    this.#settleOpened(false);
    this.#settleClosed();
    for (const settle of [...this.#pending.values()])
      settle(failed({ code: NO_RESPONSE, reason: 'peer closed' }));
  }

  #freeId(): number {
    const id = Math.floor(Math.random() * 10_000_000);
    return this.#pending.has(id) ? this.#freeId() : id;
  }

  #send(frame: object) {
    if (this.isOpen) this.#socket.send(JSON.stringify(frame));
  }

  #receive(text: unknown) {
    this.hasReceived = true;
    const frame = readFrame(text);
    if (!frame) return log.warning(`ignored an invalid frame of ${String(text).length} characters`);
    if ('notification' in frame) return this.handlers.onNotification(frame.method, frame.data);
    if ('response' in frame) {
      const settle = this.#pending.get(frame.id);
      return settle?.(
        'ok' in frame ? ok(frame.data) : failed({ code: frame.errorCode, reason: frame.errorReason }),
      );
    }
    const { id, method, data } = frame;
    this.handlers.onRequest(method, data, () => this.#send({ response: true, id, ok: true, data: {} }));
  }
}
