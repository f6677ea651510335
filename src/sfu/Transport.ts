import { type ReadonlySignal, signal } from '@preact/signals';
import { type InTurn, queue } from '../core/queue';
import { Closable } from './Closable';
import type { Handler } from './handler/Handler';
import type { DtlsParameters, IceParameters } from './records/transport';

/** A WebRTC connection to the SFU. Failed operations throw errors with short messages, such as "closed". */
export abstract class Transport<Kind extends Handler = Handler> extends Closable {
  /** Sends the DTLS parameters of the browser to the SFU ("connectWebRtcTransport"). Called for the first track. */
  onConnect?: (dtlsParameters: DtlsParameters) => Promise<unknown>;
  readonly #state = signal<RTCPeerConnectionState>('new');
  readonly #queue = queue();
  #cancel?: (reason: Error) => void;

  constructor(
    readonly id: string,
    protected handler: Kind,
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

  /** Runs negotiations one after the other. When the transport closes, all of them fail, also the running one. */
  protected inTurn: InTurn = (work) =>
    this.#queue(
      () =>
        new Promise((resolve, reject) => {
          if (this.closed) return reject(new Error('closed'));
          this.#cancel = reject;
          work().then(resolve, (error) => {
            this.closeIfBroken(error);
            reject(error);
          });
        }),
    );

  /**
   * After a "session error code", the browser rejects every further description. The transport then closes, so that its
   * owner can replace it.
   */
  protected closeIfBroken(error: unknown) {
    if (/session error code/i.test(String(error))) this.close();
  }

  protected release() {
    this.handler.connection.close();
    this.#state.value = 'closed';
    this.#cancel?.(new Error('closed'));
  }
}
