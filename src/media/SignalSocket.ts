import { clock } from '../core/clock';
import { logger } from '../core/log';
import { failed, ok, type Result } from '../core/result';
import { readFrame, SUBPROTOCOL } from './protocol';

const log = logger('SignalSocket');

/** The code of a request to which no answer came. */
export const NO_RESPONSE = 0;

/** Why a request got no success: refused by the SFU, or never answered. */
export interface SignalFailure {
  code: number;
  reason: string;
}
type Answer = Result<unknown, SignalFailure>;

interface Handlers {
  /** The open connection ended, and not by `close`. */
  onLost(): void;
  /** `accept` answers the request; one that is not accepted stays unanswered. */
  onRequest(method: string, data: unknown, accept: () => void): void;
  onNotification(method: string, data: unknown): void;
}

/** One connection to the SFU: numbers the requests and finds their answers. Used once. */
export class SignalSocket {
  /** Whether the connection came about. */
  readonly opened: Promise<boolean>;
  readonly closed: Promise<void>;
  /** Something has come since this was last looked at. */
  hasReceived = false;
  readonly #socket: WebSocket;
  readonly #pending = new Map<number, (answer: Answer) => void>();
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

  request(method: string, data: object): Promise<Answer> {
    return new Promise((resolve) => {
      if (!this.isOpen) {
        return resolve(failed({ code: NO_RESPONSE, reason: 'not connected' }));
      }
      const id = this.#freeId();
      const wait = Math.trunc(1500 * (15 + 0.1 * this.#pending.size));
      const settle = (answer: Answer) => {
        this.#pending.delete(id);
        cancel();
        resolve(answer);
      };
      const cancel = clock.after(wait, () =>
        settle(failed({ code: NO_RESPONSE, reason: 'request timeout' })),
      );
      this.#pending.set(id, settle);
      this.#send({ request: true, id, method, data });
    });
  }

  /** Ends the connection and whatever waits for an answer. Nothing is reported any more. */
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
    if (!frame) return log.warning(`dropped a frame that cannot be read, length ${String(text).length}`);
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
