import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { clock } from '../../src/core/clock';
import { type Notices, readFrame, type ServerRequests } from '../../src/media/protocol';

const PING_INTERVAL = 5000;
const PINGS_TO_ANSWER = 3;

interface Handlers {
  /** Answers nothing to refuse the request. */
  onRequest(method: string, data: unknown): Promise<object | undefined>;
  /** The peer lost its connection and did not come back. */
  onGone(): void;
  /** Asked for each notice and each offer: whether this one gets lost for good. */
  isLost(method: string): boolean;
}

/** The line to one peer. It outlives the single socket: what may have been lost with one comes again on the next. */
export class Signalling {
  #socket?: WebSocket;
  /** The connection under the socket. */
  #connection?: Duplex;
  /** Whether the peer has ever connected. */
  hasConnected = false;
  #offline = false;
  #requests = 0;
  #waiting = new Map<number, (accepted: boolean) => void>();
  /** Notices that the peer may not have received. */
  #unconfirmed: { number: number; text: string }[] = [];
  #notices = 0;
  #giveUp = () => {};

  /** It ends with `abortSignal`, and remembers a peer without a connection for so long. */
  constructor(
    private handlers: Handlers,
    private memory: number,
    private abortSignal: AbortSignal,
  ) {}

  /** Goes on with this socket in place of the one before. */
  attach(socket: WebSocket, connection: Duplex) {
    this.close();
    this.#giveUp();
    this.hasConnected = true;
    this.#socket = socket;
    this.#connection = connection;
    const open = new AbortController();
    let unanswered = 0;
    clock.every(
      PING_INTERVAL,
      () => {
        if (this.#offline) return;
        if (unanswered++ < PINGS_TO_ANSWER) socket.ping(String(this.#notices));
        else socket.terminate();
      },
      open.signal,
    );
    socket.on('pong', (confirmed) => {
      unanswered = 0;
      this.#unconfirmed = this.#unconfirmed.filter(({ number }) => number > Number(confirmed));
    });
    socket.on('message', (text) => this.#receive(socket, String(text)));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      open.abort();
      if (this.#socket !== socket) return;
      this.#forget();
      this.await(this.memory);
    });
    for (const { text } of this.#unconfirmed) socket.send(text);
  }

  /** Gives the peer up, unless it connects in time. */
  await(ms: number) {
    this.#giveUp = clock.after(ms, this.handlers.onGone, this.abortSignal);
  }

  notify<Method extends keyof Notices>(method: Method, data: Notices[Method]) {
    if (this.handlers.isLost(method)) return;
    const write = (method: string, data: object) => JSON.stringify({ notification: true, method, data });
    const text = write(method, data);
    // Told once more, the end of who is back would end what is received of them since.
    const ended = method === 'newPeer' && write('peerClosed', { peerId: (data as Notices['newPeer']).id });
    this.#unconfirmed = this.#unconfirmed.filter((notice) => notice.text !== ended);
    // Who speaks is soon out of date; everything else has to arrive.
    if (method !== 'activeSpeaker') this.#unconfirmed.push({ number: ++this.#notices, text });
    this.#socket?.send(text);
  }

  /** Answers false when the peer refused, or when the socket was lost before it answered. */
  request<Method extends keyof ServerRequests>(
    method: Method,
    data: ServerRequests[Method],
  ): Promise<boolean> {
    return new Promise((answer) => {
      if (!this.#socket || this.handlers.isLost(method)) return answer(false);
      const id = ++this.#requests;
      this.#waiting.set(id, answer);
      this.#socket.send(JSON.stringify({ request: true, id, method, data }));
    });
  }

  /** Holds everything up, both ways, as when the peer's network is gone: it arrives when the network is back. */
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
    for (const answer of this.#waiting.values()) answer(false);
    this.#waiting.clear();
  }

  async #receive(socket: WebSocket, text: string) {
    const frame = readFrame(text);
    // The peer has given up on whatever still comes from a socket that it has replaced.
    if (!frame || 'notification' in frame || socket !== this.#socket) return;
    if ('response' in frame) {
      this.#waiting.get(frame.id)?.('ok' in frame);
      this.#waiting.delete(frame.id);
      return;
    }
    const { id, method, data } = frame;
    const answer = await this.handlers.onRequest(method, data).catch((error) => console.error(method, error));
    const result = answer
      ? { ok: true, data: answer }
      : { errorCode: 400, errorReason: `${method} is refused` };
    socket.send(JSON.stringify({ response: true, id, ...result }));
  }
}
