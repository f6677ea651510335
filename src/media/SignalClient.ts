import { signal } from '@preact/signals';
import * as v from 'valibot';
import { onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import { Events } from '../core/Events';
import { logger } from '../core/log';
import { failed, type Result } from '../core/result';
import {
  type ClientRequests,
  type LeaveType,
  type Notices,
  notices,
  type ServerRequests,
  serverRequests,
} from './protocol';
import { NO_RESPONSE, type SignalFailure, SignalSocket } from './SignalSocket';

const log = logger('SignalClient');

const PING_INTERVAL = 20_000;
/** On the way into the room: then an answer has got lost, and another line is better than more patience. */
const JOIN_REQUEST_TIMEOUT_MS = 10_000;

type Offers = {
  [Method in keyof ServerRequests]: ServerRequests[Method] & { accept: () => void };
};
/** What the SFU says and asks. */
export type SignalEvents = Notices & Offers;

/** Asks what cannot be done without: fails when the answer is no, or none. */
export type JoinRequest = <Method extends keyof ClientRequests>(
  method: Method,
  data: ClientRequests[Method]['data'],
) => Promise<ClientRequests[Method]['answer']>;

/** The engine's line to the SFU. It outlives the single connection and ends with `abortSignal`. */
export class SignalClient {
  /** The line is open, and the SFU has this member in the room. */
  readonly connected = signal(false);
  readonly events = new Events<SignalEvents>();
  /** The SFU has answered the latest try to get into the room, and not let them in. */
  isRefused = false;
  #socket?: SignalSocket;

  constructor(private abortSignal: AbortSignal) {
    onAbort(abortSignal, () => this.close());
  }

  /**
   * Opens a new connection in place of the old one within `ms`, on which `enter` gets the member into the room. Until it
   * has, nobody else asks anything there, and what the SFU says is told only afterwards. Answers whether it has.
   */
  async connect(
    url: string,
    ms: number,
    enter: (request: JoinRequest) => Promise<unknown>,
  ): Promise<boolean> {
    this.close();
    this.isRefused = false;
    if (this.abortSignal.aborted || !isSafe(url)) return false;
    let goIn = () => {};
    const inside = new Promise<void>((done) => {
      goIn = done;
    });
    const socket = new SignalSocket(url, {
      onLost: () => {
        this.connected.value = false;
      },
      onNotification: (method, data) =>
        inside.then(() => this.#announce(method, read(notices, method, data))),
      onRequest: (method, data, accept) => {
        const request = read(serverRequests, method, data);
        void inside.then(() => this.#announce(method, request && { ...request, accept }));
      },
    });
    this.#socket = socket;
    const cancel = clock.after(ms, () => socket.close());
    const opened = await socket.opened;
    cancel();
    if (!opened) return false;
    const request: JoinRequest = async (method, data) => {
      const tooLate = clock.after(JOIN_REQUEST_TIMEOUT_MS, () => socket.close());
      const answer = await this.#ask(socket, method, data);
      tooLate();
      this.isRefused ||= !answer.ok && answer.error.code !== NO_RESPONSE;
      if (!answer.ok || this.abortSignal.aborted) throw new Error(`${method} got no answer`);
      return answer.value;
    };
    try {
      await enter(request);
    } catch (error) {
      log.error(`not in the room: ${error}`);
      return false;
    }
    if (!socket.isOpen) return false;
    this.connected.value = true;
    goIn();
    void this.#ping(socket);
    return true;
  }

  /** A browser cannot ping: after a silence this asks for something harmless, and a line without an answer is dead. */
  async #ping(socket: SignalSocket) {
    while ((await clock.sleep(PING_INTERVAL, this.abortSignal)) && socket.isOpen) {
      const isSilent = !socket.hasReceived;
      socket.hasReceived = false;
      if (!isSilent) continue;
      const answer = await this.#ask(socket, 'getRouterRtpCapabilities', {});
      const isDead = !answer.ok && answer.error.code === NO_RESPONSE;
      if (isDead && this.#socket === socket) this.close();
    }
  }

  /** Fails at once while the member is not in the room. */
  async request<Method extends keyof ClientRequests>(method: Method, data: ClientRequests[Method]['data']) {
    return this.#ask(this.connected.value ? this.#socket : undefined, method, data);
  }

  /** Gets out whenever a line is open. */
  leave(status: LeaveType) {
    return this.#ask(this.#socket, 'leave', { status });
  }

  /** Leaves, and waits until the SFU has closed the connection. */
  async leaveAndClose(status: LeaveType) {
    void this.leave(status);
    await this.#socket?.closed;
  }

  close() {
    this.#socket?.close();
    this.connected.value = false;
  }

  async #ask<Method extends keyof ClientRequests>(
    socket: SignalSocket | undefined,
    method: Method,
    data: ClientRequests[Method]['data'],
  ): Promise<Result<ClientRequests[Method]['answer'], SignalFailure>> {
    const answer = socket
      ? await socket.request(method, { ...data, sid: newSid() })
      : failed({ code: NO_RESPONSE, reason: 'not connected' });
    if (!answer.ok && !this.abortSignal.aborted)
      log.error(`${method} failed: ${answer.error.code} ${answer.error.reason}`);
    return answer as Result<ClientRequests[Method]['answer'], SignalFailure>;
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
