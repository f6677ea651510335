import { signal } from '@preact/signals';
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

const RECONNECT_PERIOD = 9000;
const MAX_RECONNECT_TIMES = 6;
/** How long a line is still heard after the next one has taken its place. */
const OVERLAP = 1000;

/** In which room the own member is, or is no more. */
interface RoomNotice {
  touuid: string;
  tomemtype: number;
  tomemid: string;
  minfo: 'join' | 'leave';
}

/**
 * The push channel: one socket while somebody is signed in, in a meeting or not. It is opened again by itself when
 * it is lost.
 */
class WebSocketManager {
  readonly socketStatus = signal<'connecting' | 'connected' | 'reconnecting' | 'disconnected'>(
    'disconnected',
  );
  /** It stayed lost: only `openSocket` tries again. */
  readonly isLost = signal(false);
  /** `connected` comes after every reconnection too: what was pushed in between is lost. */
  readonly events = new Events<{ connected: undefined; messages: MessageDataModel[] }>();
  /** Each try, with the connection that comes of it, runs over one network. */
  readonly #tries = new Attempts();
  #abortController?: AbortController;
  #socket?: PushSocket;
  /** Opens a line in place of the one there is. */
  #open = () => {};
  /** Where the person is, or that they have left: it may get lost with any line, and hold for that line alone. */
  #lastNotice?: RoomNotice;
  /** The latest messages that have an id: one may be pushed twice, and several of one cause may share theirs. */
  #recentMessages: string[] = [];

  /** Does nothing while there is a connection or one is being made. It ends with the sign-in. */
  openSocket() {
    if (this.socketStatus.value !== 'disconnected') return;
    if (!userDefault.sessionid.value || !userDefault.userid.value) return;
    this.#abortController = new AbortController();
    this.isLost.value = false;
    this.socketStatus.value = 'connecting';
    onAbort(session.signal, () => this.closeSocket());
    void this.#stayConnected(this.#abortController.signal);
  }

  /** Opens a lost channel. Answers whether it came back, or was lost again after all tries. */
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

  /** The network was away or is another one, and a socket may be dead without knowing: connects anew at once. */
  reconnect() {
    if (this.isLost.value) this.openSocket();
    else this.#tries.end();
  }

  /**
   * A line can die without a word, and a browser can't ping: puts a new one in its place, with no gap between them. The
   * channel is lost if there is no answer to that.
   */
  replaceSocket() {
    if (this.socketStatus.value === 'connected') this.#open();
  }

  /**
   * Tells where the own member is. Who comes into the next room has left the one before, and nobody leaves the one where
   * they are: that might count for good.
   */
  sendJoinMessage(notice: RoomNotice) {
    const before = this.#lastNotice;
    const isElsewhere = before?.minfo === 'join' && placeOf(before) !== placeOf(notice);
    if (isElsewhere && notice.minfo === 'join') this.#socket?.send({ ...before, minfo: 'leave' });
    if (!isElsewhere || notice.minfo === 'join') this.#lastNotice = notice;
    this.#socket?.send(notice);
  }

  /** Tries begin 9 seconds apart, so a connection that held for longer is opened again at once. */
  async #stayConnected(abortSignal: AbortSignal) {
    for (let tries = 0; ; tries++) {
      if (tries) log.severe(`reconnecting, try ${tries}`);
      const network = anySignal(abortSignal, this.#tries.next());
      const pause = clock.sleep(RECONNECT_PERIOD, network);
      const wasOpen = await this.#connection(network);
      const isSameNetwork = await pause;
      if (abortSignal.aborted) return;
      if (wasOpen || !isSameNetwork) tries = -1;
      else if (tries === MAX_RECONNECT_TIMES) break;
    }
    this.socketStatus.value = 'disconnected';
    this.isLost.value = true;
  }

  /** From the attempt to the end of the channel, over as many lines as it takes. Answers whether it came about. */
  #connection(network: AbortSignal): Promise<boolean> {
    const over = new AbortController();
    const end = () => over.abort();
    onAbort(network, end);
    const sockets = new Set<PushSocket>();
    let wasOpen = false;
    const open = () => {
      const socket = new PushSocket({
        opened: () => {
          const before = this.#socket;
          this.#socket = socket;
          // after an outage they may be elsewhere by now
          if (this.#lastNotice && (wasOpen || this.#lastNotice.minfo === 'leave'))
            socket.send(this.#lastNotice);
          // what is still under way there arrives as well
          if (before) clock.after(OVERLAP, () => close(before), over.signal);
          if (wasOpen) return;
          wasOpen = true;
          this.socketStatus.value = 'connected';
          log.info('connected');
          this.events.emit('connected');
        },
        heard: (data) => this.events.emit('messages', readFrame(data).filter(this.#isNew)),
        ended: (isTooLate) => {
          const isReplaced = [...sockets].pop() !== socket;
          sockets.delete(socket);
          if (socket === this.#socket) this.#socket = undefined;
          // the service may close a line as soon as the next is coming, or refuse that
          if (isTooLate || (!this.#socket && !isReplaced)) end();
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
    return new Promise((ended) =>
      onAbort(over.signal, () => {
        sockets.forEach(close);
        this.#socket = undefined;
        if (this.socketStatus.value === 'connected') this.socketStatus.value = 'reconnecting';
        ended(wasOpen);
      }),
    );
  }

  #isNew = (message: MessageDataModel) => {
    if (!message.sid) return true;
    const whole = JSON.stringify(message);
    const isNew = !this.#recentMessages.includes(whole);
    if (isNew) this.#recentMessages = [...this.#recentMessages.slice(-99), whole];
    return isNew;
  };
}

const placeOf = ({ touuid, tomemid, tomemtype }: RoomNotice) => [touuid, tomemid, tomemtype].join();

interface SocketHandlers {
  opened(): void;
  heard(frame: unknown): void;
  /** It was lost or refused, or didn't open in time. */
  ended(isTooLate: boolean): void;
}

/** One socket of the channel. */
class PushSocket {
  readonly #socket = new WebSocket(pushUrl());
  readonly #cancel: () => void;

  constructor(listener: SocketHandlers) {
    const end = (isTooLate: boolean) => {
      this.close();
      listener.ended(isTooLate);
    };
    this.#cancel = clock.after(RECONNECT_PERIOD, () => end(true));
    this.#socket.onclose = () => end(false);
    this.#socket.onmessage = ({ data }) => listener.heard(data);
    this.#socket.onopen = () => {
      this.#cancel();
      listener.opened();
    };
  }

  send(notice: RoomNotice) {
    this.#socket.send(JSON.stringify(notice));
  }

  close() {
    this.#cancel();
    this.#socket.onopen = this.#socket.onmessage = this.#socket.onclose = null;
    this.#socket.close();
  }
}

function pushUrl(): string {
  const server = AppConfig.push || location.origin.replace(/^http/, 'ws');
  const who = new URLSearchParams({
    token: userDefault.sessionid.value ?? '',
    userid: userDefault.userid.value ?? '',
  });
  return `${server}/wss?${who}`;
}

export const webSocketManager = new WebSocketManager();
EventBus.on('resumed', () => webSocketManager.openSocket());
currentNetType.subscribe((kind) => kind !== 'NONE' && webSocketManager.reconnect());

/** Tells the service that the person is in the room of this join reply, or has left it. */
export function sendPresence({ conf, mem }: CreateMeetSucModel, minfo: RoomNotice['minfo']) {
  if (!conf?.uuid || !mem?.memid || mem.mem_type === undefined) return;
  webSocketManager.sendJoinMessage({
    touuid: conf.uuid,
    tomemtype: mem.mem_type,
    tomemid: mem.memid,
    minfo,
  });
}
