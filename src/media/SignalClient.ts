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

const PING_INTERVAL_MS = 20_000;
/**
 * If a response takes longer while the client joins, the connection is closed, so that the next attempt uses a new one.
 */
const JOIN_REQUEST_TIMEOUT_MS = 10_000;

type Offers = {
  [Method in keyof ServerRequests]: ServerRequests[Method] & { accept: () => void };
};
/** The notifications and requests of the SFU. `accept` sends the response. */
export type SignalEvents = Notices & Offers;

/** Sends a request that the join depends on. Throws if the SFU rejects it or doesn't respond. */
export type JoinRequest = <Method extends keyof ClientRequests>(
  method: Method,
  data: ClientRequests[Method]['data'],
) => Promise<ClientRequests[Method]['response']>;

/** Exchanges requests and notifications with the SFU. It replaces lost sockets, until `abortSignal` is aborted. */
export class SignalClient {
  /** The socket is open, and the member has joined the room on it. */
  readonly connected = signal(false);
  readonly events = new Events<SignalEvents>();
  /** The SFU has rejected a request of the latest attempt to join. */
  isRejected = false;
  #socket?: SignalSocket;

  constructor(private abortSignal: AbortSignal) {
    onAbort(abortSignal, () => this.close());
  }

  /**
   * Replaces the socket, which has to open within `ms`, and calls `join` to join the room on it. Until `join` has
   * finished, other requests fail, and notifications of the SFU are held back. Returns whether the member has joined.
   */
  async connect(url: string, ms: number, join: (request: JoinRequest) => Promise<unknown>): Promise<boolean> {
    this.close();
    this.isRejected = false;
    if (this.abortSignal.aborted || !isSafe(url)) return false;
    let release = () => {};
    const joined = new Promise<void>((resolve) => {
      release = resolve;
    });
    const socket = new SignalSocket(url, {
      onLost: () => {
        this.connected.value = false;
      },
      onNotification: (method, data) =>
        joined.then(() => this.#emit(method, validate(notices, method, data))),
      onRequest: (method, data, accept) => {
        const request = validate(serverRequests, method, data);
        void joined.then(() => this.#emit(method, request && { ...request, accept }));
      },
    });
    this.#socket = socket;
    const cancelTimeout = clock.after(ms, () => socket.close());
    const opened = await socket.opened;
    cancelTimeout();
    if (!opened) return false;
    const request: JoinRequest = async (method, data) => {
      const cancelTimeout = clock.after(JOIN_REQUEST_TIMEOUT_MS, () => socket.close());
      const response = await this.#request(socket, method, data);
      cancelTimeout();
      this.isRejected ||= !response.ok && response.error.code !== NO_RESPONSE;
      if (!response.ok || this.abortSignal.aborted) throw new Error(`${method} failed`);
      return response.value;
    };
    try {
      await join(request);
    } catch (error) {
      log.error(`could not join the media room: ${error}`);
      return false;
    }
    if (!socket.isOpen) return false;
    this.connected.value = true;
    release();
    void this.#ping(socket);
    return true;
  }

  /**
   * Closes the socket if the SFU doesn't respond any more. A page can't send WebSocket pings, so it sends a request
   * without side effects when it has received nothing for a while.
   */
  async #ping(socket: SignalSocket) {
    while ((await clock.sleep(PING_INTERVAL_MS, this.abortSignal)) && socket.isOpen) {
      const isSilent = !socket.hasReceived;
      socket.hasReceived = false;
      if (!isSilent) continue;
      const response = await this.#request(socket, 'getRouterRtpCapabilities', {});
      const isDead = !response.ok && response.error.code === NO_RESPONSE;
      if (isDead && this.#socket === socket) this.close();
    }
  }

  /** Fails at once until the member has joined the room. */
  async request<Method extends keyof ClientRequests>(method: Method, data: ClientRequests[Method]['data']) {
    return this.#request(this.connected.value ? this.#socket : undefined, method, data);
  }

  /** Also works before the member has joined. */
  leave(status: LeaveType) {
    return this.#request(this.#socket, 'leave', { status });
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

  async #request<Method extends keyof ClientRequests>(
    socket: SignalSocket | undefined,
    method: Method,
    data: ClientRequests[Method]['data'],
  ): Promise<Result<ClientRequests[Method]['response'], SignalFailure>> {
    const response = socket
      ? await socket.request(method, { ...data, sid: newSid() })
      : failed({ code: NO_RESPONSE, reason: 'not connected' });
    if (!response.ok && !this.abortSignal.aborted)
      log.error(`${method} failed: ${response.error.code} ${response.error.reason}`);
    return response as Result<ClientRequests[Method]['response'], SignalFailure>;
  }

  #emit(method: string, value: unknown) {
    if (value) this.events.emit(method as 'peerClosed', value as SignalEvents['peerClosed']);
  }
}

/** Unencrypted connections are allowed only to this machine. */
const isSafe = (url: string) => /^(wss:|ws:\/\/(localhost|127\.0\.0\.1|\[::1\])[:/])/i.test(url);

/** Validates the data with the schema of its method. Returns `undefined` if it is invalid, or the method unknown. */
function validate<Table extends Record<string, v.GenericSchema>>(
  table: Table,
  method: string,
  data: unknown,
) {
  const schema = Object.entries(table).find(([name]) => name === method)?.[1];
  if (!schema) return undefined;
  const { success, output } = v.safeParse(schema, data);
  if (!success) log.warning(`ignored "${method}" with invalid data`);
  return success ? (output as v.InferOutput<Table[keyof Table]>) : undefined;
}

/** Returns the id of a request in the SFU's logs: "f", six random digits and the time. */
function newSid(): string {
  const digits = Array.from({ length: 6 }, () => Math.floor(Math.random() * 10));
  return `f${digits.join('')}${clock.now()}`;
}
