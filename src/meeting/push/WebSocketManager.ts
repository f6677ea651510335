import { signal } from '@preact/signals';
import { checkSignIn } from '../../api/account';
import type { CreateMeetSucModel } from '../../api/records/meeting';
import { AppConfig } from '../../core/AppConfig';
import { Attempts, anySignal, onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { EventBus } from '../../core/EventBus';
import { Events } from '../../core/Events';
import { logger } from '../../core/log';
import { currentNetType } from '../../core/network';
import { session } from '../../core/session';
import { userDefault } from '../../core/UserDefault';
import { type MessageDataModel, readFrame } from './message';

const log = logger('push');

const RECONNECT_INTERVAL_MS = 9000;
const MAX_RECONNECT_ATTEMPTS = 6;
/**
 * How long a replaced socket stays open, because messages may still arrive on it. One that is still connecting gets the
 * same time to open.
 */
const OVERLAP_MS = 1000;

/** Tells the service that the user has joined or left a room. */
interface RoomNotice {
  touuid: string;
  tomemtype: number;
  tomemid: string;
  minfo: 'join' | 'leave';
}

/**
 * The push channel, which is open while the user is signed in, in a meeting or not. After a disconnect, it reconnects
 * by itself.
 */
class WebSocketManager {
  readonly socketStatus = signal<'connecting' | 'connected' | 'reconnecting' | 'disconnected'>(
    'disconnected',
  );
  /** All attempts to reconnect have failed. Only `openSocket` tries again. */
  readonly isLost = signal(false);
  /** `connected` is also emitted after each reconnect. Messages that were pushed in the meantime are lost. */
  readonly events = new Events<{ connected: undefined; messages: MessageDataModel[] }>();
  /** One attempt to connect, and the connection that results from it. A change of the network ends it. */
  readonly #attempts = new Attempts();
  /** The pause before the next attempt. Joining a meeting ends it. */
  readonly #pauses = new Attempts();
  #abortController?: AbortController;
  #socket?: PushSocket;
  /** Opens a socket that replaces the current one. */
  #open = () => {};
  /**
   * Sent again on each new socket, because it may get lost with the previous one, and the service may apply it to one
   * socket only.
   */
  #lastNotice?: RoomNotice;
  /** When and where each of the latest messages has arrived, by its JSON, to detect duplicates. The newest is last. */
  readonly #arrivals = new Map<string, readonly Arrival[]>();

  /** Opens the channel, unless it is open or connecting. It closes when the sign-in ends. */
  openSocket() {
    if (this.socketStatus.value !== 'disconnected') return;
    if (!userDefault.sessionid.value || !userDefault.userid.value) return;
    this.#abortController = new AbortController();
    this.isLost.value = false;
    this.socketStatus.value = 'connecting';
    onAbort(session.signal, () => this.closeSocket());
    void this.#stayConnected(this.#abortController.signal);
  }

  /** Opens the channel after it was lost. Resolves to whether that succeeded. */
  reopen(): Promise<boolean> {
    this.openSocket();
    return new Promise((done) => {
      const stop = this.socketStatus.subscribe((status) => {
        if (status !== 'connected' && status !== 'disconnected') return;
        done(status === 'connected');
        queueMicrotask(() => stop());
      });
    });
  }

  closeSocket() {
    this.isLost.value = false;
    this.socketStatus.value = 'disconnected';
    this.#abortController?.abort();
  }

  /** Reconnects at once. After a change of the network, the socket may be dead without an event. */
  reconnect() {
    if (this.isLost.value) this.openSocket();
    else this.#attempts.end();
  }

  /**
   * Replaces the socket without a gap, because it may be dead without an event, and browsers can't send a ping. If the
   * new one can't be opened, the channel is disconnected.
   */
  replaceSocket() {
    if (this.socketStatus.value === 'connected') this.#open();
  }

  /**
   * Tells the service in which room the user is, or that they have left the meeting. Joining a room leaves the previous
   * one. A "leave" of another member than the current one isn't sent again on later sockets. Example: the user has
   * cancelled the join of another meeting.
   */
  sendJoinMessage(notice: RoomNotice) {
    const previous = this.#lastNotice?.minfo === 'join' ? this.#lastNotice : undefined;
    const isJoin = notice.minfo === 'join';
    const isNewRoom = isJoin && (!previous || roomKey(previous) !== roomKey(notice));
    if (previous && isNewRoom) this.#socket?.send({ ...previous, minfo: 'leave' });
    if (!previous || isJoin || previous.tomemid === notice.tomemid) this.#lastNotice = notice;
    // The service has just let the user join, so the network works. A socket that is connecting goes on, because a new one
    // would have to wait for it, and so would the one to the SFU.
    if (isJoin && this.socketStatus.value !== 'connected') {
      this.openSocket();
      // The meeting also reports its room after each reconnect, and the connection may be lost again by then. The pause goes
      // on in that case, because the service may be overloaded.
      if (isNewRoom) this.#pauses.end();
    }
    this.#socket?.send(notice);
  }

  /** Attempts start 9 s apart, so after a longer connection, the first one starts at once. */
  async #stayConnected(abortSignal: AbortSignal) {
    for (let count = 0; ; count++) {
      if (count) log.severe(`reconnecting, attempt ${count}`);
      const attempt = anySignal(abortSignal, this.#attempts.next());
      const pause = clock.sleep(RECONNECT_INTERVAL_MS, anySignal(attempt, this.#pauses.next()));
      const wasOpen = await this.#connect(attempt);
      // a browser doesn't tell whether the service has rejected an expired token, so the client checks the sign-in, but
      // not after the first failure, which may be a restart of the service
      if (!wasOpen && count) void checkSignIn(undefined, attempt);
      const isUnchanged = await pause;
      if (abortSignal.aborted) return;
      if (wasOpen || !isUnchanged) count = -1;
      else if (count === MAX_RECONNECT_ATTEMPTS) break;
    }
    this.socketStatus.value = 'disconnected';
    this.isLost.value = true;
  }

  /**
   * Connects, and resolves when the connection has ended: to whether it was ever open. Sockets may be replaced during
   * that time.
   */
  #connect(abortSignal: AbortSignal): Promise<boolean> {
    const ended = new AbortController();
    const end = () => ended.abort();
    onAbort(abortSignal, end);
    const sockets = new Set<PushSocket>();
    let wasOpen = false;
    const open = () => {
      const socket = new PushSocket({
        onOpen: () => {
          const previous = this.#socket;
          this.#socket = socket;
          // after an outage, the meeting sends its "join" itself, because the user may be in another room by then
          if (this.#lastNotice && (wasOpen || this.#lastNotice.minfo === 'leave'))
            socket.send(this.#lastNotice);
          if (previous) clock.after(OVERLAP_MS, () => close(previous), ended.signal);
          if (wasOpen) return;
          wasOpen = true;
          this.socketStatus.value = 'connected';
          log.info('connected');
          this.events.emit('connected');
        },
        onMessage: (data) =>
          this.events.emit(
            'messages',
            readFrame(data).filter((message) => this.#isNew(message, socket)),
          ),
        onClose: (isTimeout) => {
          const isReplaced = [...sockets].pop() !== socket;
          sockets.delete(socket);
          if (socket === this.#socket) this.#socket = undefined;
          // the service may close a socket as soon as its replacement connects, or reject the replacement
          if (isTimeout || (!this.#socket && !isReplaced)) end();
        },
      });
      sockets.add(socket);
    };
    const close = (socket: PushSocket) => {
      socket.close();
      sockets.delete(socket);
    };
    this.#open = open;
    open();
    return new Promise((done) =>
      onAbort(ended.signal, () => {
        sockets.forEach(close);
        this.#socket = undefined;
        if (this.socketStatus.value === 'connected') this.socketStatus.value = 'reconnecting';
        done(wasOpen);
      }),
    );
  }

  /**
   * While several sockets are open, each message arrives on all of them. Equal messages on one socket are different ones.
   * Example: the host mutes the user twice. So a message is new if no other socket has received it as often.
   */
  #isNew(message: MessageDataModel, socket: PushSocket) {
    const json = JSON.stringify(message);
    const now = clock.elapsed();
    const isRecent = ({ at }: Arrival) => now - at < 2 * OVERLAP_MS;
    const equal = [{ socket, at: now }, ...(this.#arrivals.get(json) ?? []).filter(isRecent)];
    this.#arrivals.delete(json);
    this.#arrivals.set(json, equal);
    for (const [old, [latest]] of this.#arrivals) {
      if (isRecent(latest!)) break;
      this.#arrivals.delete(old);
    }
    const countOn = (other: PushSocket) => equal.filter((one) => one.socket === other).length;
    return equal.every((one) => one.socket === socket || countOn(one.socket) < countOn(socket));
  }
}

interface Arrival {
  socket: PushSocket;
  at: number;
}

const roomKey = ({ touuid, tomemid, tomemtype }: RoomNotice) => [touuid, tomemid, tomemtype].join();

interface SocketHandlers {
  onOpen(): void;
  onMessage(frame: unknown): void;
  /** The socket was closed or rejected, or it didn't open in time. */
  onClose(isTimeout: boolean): void;
}
class PushSocket {
  readonly #socket = new WebSocket(pushUrl());
  readonly #cancelTimeout: () => void;

  constructor(handlers: SocketHandlers) {
    const end = (isTimeout: boolean) => {
      this.close();
      handlers.onClose(isTimeout);
    };
    this.#cancelTimeout = clock.after(RECONNECT_INTERVAL_MS, () => end(true));
    this.#socket.onclose = () => end(false);
    this.#socket.onmessage = ({ data }) => handlers.onMessage(data);
    this.#socket.onopen = () => {
      this.#cancelTimeout();
      handlers.onOpen();
    };
  }

  send(notice: RoomNotice) {
    this.#socket.send(JSON.stringify(notice));
  }

  /**
   * Closes the socket. While it is connecting, Chromium may close it with code 1001, as if the user had closed the page,
   * and the service would remove them from the meeting. So it may open first, but not for long, because until then
   * Chromium opens no other WebSocket to the same server, also none to the SFU.
   */
  close() {
    this.#cancelTimeout();
    const socket = this.#socket;
    const close = () => socket.close();
    socket.onopen = close;
    socket.onmessage = socket.onclose = null;
    if (socket.readyState === WebSocket.CONNECTING) clock.after(OVERLAP_MS, close);
    else close();
  }
}

function pushUrl(): string {
  const server = AppConfig.push || location.origin.replace(/^http/, 'ws');
  const query = new URLSearchParams({
    token: userDefault.sessionid.value ?? '',
    userid: userDefault.userid.value ?? '',
  });
  return `${server}/wss?${query}`;
}

export const webSocketManager = new WebSocketManager();
EventBus.on('resumed', () => webSocketManager.openSocket());
currentNetType.subscribe((kind) => kind !== 'NONE' && webSocketManager.reconnect());

/** Tells the service that the user has joined or left the room of this join reply. */
export function sendPresence({ conf, mem }: CreateMeetSucModel, minfo: RoomNotice['minfo']) {
  if (!conf?.uuid || !mem?.memid || mem.mem_type === undefined) return;
  webSocketManager.sendJoinMessage({
    touuid: conf.uuid,
    tomemtype: mem.mem_type,
    tomemid: mem.memid,
    minfo,
  });
}
