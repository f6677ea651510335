import { signal } from '@preact/signals';
import * as v from 'valibot';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { atEnd } from '../core/lifetime';
import { logger } from '../core/log';
import { failed, type Result } from '../core/result';
import { type ClientRequests, type Notices, notices, type ServerRequests, serverRequests } from './protocol';
import { type SignalFailure, SignalSocket, UNANSWERED } from './SignalSocket';

const log = logger('SignalClient');

const PING_INTERVAL = 20_000;

type Offers = {
  [Method in keyof ServerRequests]: ServerRequests[Method] & { accept: () => void };
};
/** What the SFU says and asks. */
export type SignalEvents = Notices & Offers;

/** The engine's line to the SFU. It outlives the single connection and ends with `life`. */
export class SignalClient {
  readonly connected = signal(false);
  readonly events = new Events<SignalEvents>();
  #socket?: SignalSocket;

  constructor(private life: AbortSignal) {
    atEnd(life, () => this.#close());
  }

  /** Opens a new connection in place of the old one. Answers whether it opened within `ms`. */
  async connect(url: string, ms: number): Promise<boolean> {
    this.#close();
    if (this.life.aborted || !isSafe(url)) return false;
    const socket = new SignalSocket(url, {
      onLost: () => {
        this.connected.value = false;
      },
      onNotification: (method, data) => this.#announce(method, read(notices, method, data)),
      onRequest: (method, data, accept) => {
        const request = read(serverRequests, method, data);
        this.#announce(method, request && { ...request, accept });
      },
    });
    this.#socket = socket;
    const cancel = clock.after(ms, () => socket.close());
    const opened = await socket.opened;
    cancel();
    if (this.#socket !== socket) return false;
    this.connected.value = opened;
    if (opened) void this.#watch(socket);
    return opened;
  }

  /** A browser cannot ping: after a silence this asks for something harmless, and a line without an answer is dead. */
  async #watch(socket: SignalSocket) {
    while ((await clock.sleep(PING_INTERVAL, this.life)) && this.#socket === socket && this.connected.value) {
      const isSilent = !socket.heard;
      socket.heard = false;
      if (!isSilent) continue;
      const answer = await this.request('getRouterRtpCapabilities', {});
      const isDead = !answer.ok && answer.error.code === UNANSWERED;
      if (isDead && this.#socket === socket) this.#close();
    }
  }

  /** Fails at once while there is no connection. */
  async request<Method extends keyof ClientRequests>(
    method: Method,
    data: ClientRequests[Method]['data'],
  ): Promise<Result<ClientRequests[Method]['answer'], SignalFailure>> {
    const answer = this.#socket
      ? await this.#socket.request(method, { ...data, sid: newSid() })
      : failed({ code: UNANSWERED, reason: 'not connected' });
    if (!answer.ok && !this.life.aborted)
      log.error(`${method} failed: ${answer.error.code} ${answer.error.reason}`);
    return answer as Result<ClientRequests[Method]['answer'], SignalFailure>;
  }

  /** A request whose sender cannot go on without its answer: it fails without one. */
  async need<Method extends keyof ClientRequests>(method: Method, data: ClientRequests[Method]['data']) {
    const answer = await this.request(method, data);
    if (!answer.ok || this.life.aborted) throw new Error(`${method} got no answer`);
    return answer.value;
  }

  #close() {
    this.#socket?.close();
    this.connected.value = false;
  }

  #announce(method: string, value: unknown) {
    if (value) this.events.emit(method as 'peerClosed', value as SignalEvents['peerClosed']);
  }
}

/** Only the service on this machine may do without encryption. */
const isSafe = (url: string) => /^(wss:|ws:\/\/(localhost|127\.0\.0\.1|\[::1\])[:/])/i.test(url);

/** Reads data by the row of its method; nothing for an unknown method or data that does not fit. */
function read<Table extends Record<string, v.GenericSchema>>(table: Table, method: string, data: unknown) {
  const schema = Object.entries(table).find(([name]) => name === method)?.[1];
  if (!schema) return undefined;
  const { success, output } = v.safeParse(schema, data);
  if (!success) log.warning(`dropped a "${method}" that cannot be read`);
  return success ? (output as v.InferOutput<Table[keyof Table]>) : undefined;
}

/** Names a request in the SFU's logs: "f", six random digits and the time. */
function newSid(): string {
  const digits = Array.from({ length: 6 }, () => Math.floor(Math.random() * 10));
  return `f${digits.join('')}${clock.now()}`;
}
