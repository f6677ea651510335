import { logger } from '../core/log';
import { validateRtpParameters } from './checks';
import type { EncodingWish } from './handler/encodings';
import { SendHandler, type SendOptions } from './handler/SendHandler';
import { canSend, type ExtendedRtpCapabilities } from './ortc';
import { Producer, type ProducerSource } from './Producer';
import { type MediaKind, writeRtpParameters } from './records/rtp';
import type { TransportDescription } from './records/transport';
import { Transport } from './Transport';

const log = logger('Transport');

export interface ProduceRequest {
  kind: MediaKind;
  /** As the SFU takes them. */
  rtpParameters: ReturnType<typeof writeRtpParameters>;
  appData: object;
}

export interface ProduceOptions extends Omit<SendOptions, 'encodings'> {
  source: ProducerSource;
  appData: object;
  encodings?: EncodingWish[];
}

export class SendTransport extends Transport<SendHandler> {
  /** Asks the SFU to create the producer ("produce") and answers its id. */
  onProduce?: (request: ProduceRequest) => Promise<string>;

  constructor(
    description: TransportDescription,
    private extended: ExtendedRtpCapabilities,
  ) {
    super(description.id, new SendHandler(description, extended));
  }

  /** Sends a track. A failure stops it. */
  async produce(options: ProduceOptions): Promise<Producer> {
    const { track } = options;
    try {
      this.assertReady();
      if (!canSend(track.kind as MediaKind, this.extended)) throw new Error(`cannot produce ${track.kind}`);
      if (!this.onProduce) throw new Error('no "pruduce" listener set into this transport');
      return await this.inTurn(() => this.#produce(options));
    } catch (error) {
      track.stop();
      throw error;
    }
  }

  async #produce({ source, appData, encodings = [], ...options }: ProduceOptions) {
    const { track } = options;
    const { sender, ...sent } = await this.#send({ ...options, encodings });
    const mid = sent.rtpParameters.mid!;
    try {
      const rtpParameters = writeRtpParameters(validateRtpParameters(sent.rtpParameters));
      const id = await this.onProduce!({ kind: track.kind as MediaKind, rtpParameters, appData });
      if (!id || this.closed) throw new Error(this.closed ? 'closed' : 'no producer id');
      const stopSending = () => void this.inTurn(() => this.#stopSending(mid)).catch(() => {});
      return new Producer({ id, source, appData, track, sender, stopSending }, this.signal);
    } catch (error) {
      await this.#stopSending(mid);
      throw error;
    }
  }

  /** A first offer that came to nothing can't be undone: the engine would take the next track for the one of before. */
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
      if (!this.closed) log.warning(`stop of sending: ${error}`);
    }
  }
}
