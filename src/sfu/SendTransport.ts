import { unlessAborted } from '../core/abortSignals';
import { logger } from '../core/log';
import { validateRtpParameters } from './checks';
import type { EncodingOptions } from './handler/encodings';
import { SendHandler, type SendOptions } from './handler/SendHandler';
import { canSend, type ExtendedRtpCapabilities } from './ortc';
import { Producer, type ProducerSource } from './Producer';
import { type MediaKind, writeRtpParameters } from './records/rtp';
import type { TransportDescription } from './records/transport';
import { Transport } from './Transport';

const log = logger('Transport');

export interface ProduceRequest {
  kind: MediaKind;
  /** In the SFU's JSON format. */
  rtpParameters: ReturnType<typeof writeRtpParameters>;
  appData: object;
}

export interface ProduceOptions extends Omit<SendOptions, 'encodings'> {
  source: ProducerSource;
  appData: object;
  encodings?: EncodingOptions[];
}

export class SendTransport extends Transport<SendHandler> {
  /** Sends "produce" to the SFU, and returns the id of the new producer. */
  onProduce?: (request: ProduceRequest) => Promise<string>;

  constructor(
    description: TransportDescription,
    private extended: ExtendedRtpCapabilities,
  ) {
    super(description.id, new SendHandler(description, extended));
  }

  /** Sends a track. If that fails, the track is stopped. */
  async produce(options: ProduceOptions): Promise<Producer> {
    const { track } = options;
    try {
      this.assertReady();
      if (!canSend(track.kind as MediaKind, this.extended)) throw new Error(`cannot produce ${track.kind}`);
      if (!this.onProduce) throw new Error('no "produce" listener set into this transport');
      return await this.#produce(options);
    } catch (error) {
      track.stop();
      throw error;
    }
  }

  /** Other tracks can be sent while this one waits for the SFU's response. */
  async #produce({ source, appData, encodings = [], ...options }: ProduceOptions) {
    const { track } = options;
    const { sender, ...sent } = await this.inTurn(() => this.#send({ ...options, encodings }));
    const mid = sent.rtpParameters.mid!;
    const stopSending = () => this.inTurn(() => this.#stopSending(mid)).catch(() => {});
    try {
      const rtpParameters = writeRtpParameters(validateRtpParameters(sent.rtpParameters));
      const response = this.onProduce!({ kind: track.kind as MediaKind, rtpParameters, appData });
      const id = await unlessAborted(this.signal, response);
      if (!id || this.closed) throw new Error(this.closed ? 'closed' : 'no producer id');
      return new Producer({ id, source, appData, track, sender, stopSending }, this.signal);
    } catch (error) {
      await stopSending();
      throw error;
    }
  }

  /**
   * If the first offer of a connection fails, the transport closes. The browser can't undo that offer, and wouldn't
   * send the next track.
   */
  async #send(options: SendOptions) {
    try {
      return await this.handler.send(options);
    } catch (error) {
      if (!this.handler.isConnected) this.close();
      throw error;
    }
  }

  async #stopSending(mid: string) {
    try {
      await this.handler.stopSending(mid);
    } catch (error) {
      if (!this.closed) log.warning(`could not stop sending: ${error}`);
    }
  }
}
