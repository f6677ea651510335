import { type ReadonlySignal, signal } from '@preact/signals';
import { type InTurn, queue } from '../core/queue';
import { Closable } from './Closable';
import type { Handler } from './handler/Handler';
import type { DtlsParameters, IceParameters } from './records/transport';

/** One WebRTC connection between this device and the SFU. Operations fail with short English texts, like "closed". */
export abstract class Transport<Its extends Handler = Handler> extends Closable {
  /** Tells the SFU this side's DTLS parameters ("connectWebRtcTransport"); the first track waits for it. */
  onConnect?: (dtlsParameters: DtlsParameters) => Promise<unknown>;
  readonly #state = signal<RTCPeerConnectionState>('new');
  readonly #queue = queue();
  #callOff?: (reason: Error) => void;

  constructor(
    readonly id: string,
    protected handler: Its,
  ) {
    super();
    const { connection } = handler;
    connection.onconnectionstatechange = () => {
      this.#state.value = connection.connectionState;
    };
    handler.onConnect = (dtlsParameters) => this.onConnect!(dtlsParameters);
  }

  get peerConnectionState(): ReadonlySignal<RTCPeerConnectionState> {
    return this.#state;
  }

  restartIce(iceParameters: IceParameters) {
    return this.inTurn(() => this.handler.restartIce(iceParameters));
  }

  protected assertReady() {
    if (this.closed) throw new Error('closed');
    if (!this.onConnect) throw new Error('no "connect" listener set into this transport');
  }

  /** Negotiations of one connection run one after another; its end calls them off, the running one as well. */
  protected inTurn: InTurn = (work) =>
    this.#queue(
      () =>
        new Promise((done, fail) => {
          if (this.closed) return fail(new Error('closed'));
          this.#callOff = fail;
          work().then(done, (error) => {
            this.closeIfBroken(error);
            fail(error);
          });
        }),
    );

  /**
   * After some refusals the engine refuses everything, even what it took before. Such a connection closes, so that its
   * owner can make another.
   */
  protected closeIfBroken(error: unknown) {
    if (/session error code/i.test(String(error))) this.close();
  }

  protected release() {
    this.handler.connection.close();
    this.#state.value = 'closed';
    this.#callOff?.(new Error('closed'));
  }
}
