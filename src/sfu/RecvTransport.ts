import { logger } from '../core/log';
import { failed, ok, type Result } from '../core/result';
import { batch } from './batch';
import { Consumer, type OfferedStream } from './Consumer';
import { validateRtpParameters, validateSctpStreamParameters } from './checks';
import { DataConsumer, type OfferedData } from './DataConsumer';
import { RecvHandler } from './handler/RecvHandler';
import { canReceive, type ExtendedRtpCapabilities, generateProbatorRtpParameters } from './ortc';
import type { TransportDescription } from './records/transport';
import { Transport } from './Transport';

const log = logger('Transport');

export class RecvTransport extends Transport<RecvHandler> {
  #hasProbator = false;
  #receive = batch(this.inTurn, (offers: OfferedStream[]) => this.#receiveAll(offers));
  #stopReceiving = batch(this.inTurn, async (mids: string[]) => {
    await this.handler.stopReceiving(mids);
    return mids;
  });

  constructor(
    private description: TransportDescription,
    private extended: ExtendedRtpCapabilities,
  ) {
    super(description.id, new RecvHandler(description));
  }

  /**
   * Receives a stream. All streams that are queued are negotiated at once. If that fails, each of them is negotiated
   * alone, so that only an invalid one fails.
   */
  async consume(offered: OfferedStream): Promise<Consumer> {
    this.assertReady();
    const rtpParameters = validateRtpParameters(offered.rtpParameters);
    if (!canReceive(rtpParameters, this.extended)) throw new Error('cannot consume this Producer');
    const received = await this.#receive({ ...offered, rtpParameters });
    if (received.ok) return received.value;
    throw received.error;
  }

  async consumeData(offered: OfferedData): Promise<DataConsumer> {
    this.assertReady();
    const { sctpParameters } = this.description;
    if (!sctpParameters) throw new Error('SCTP not enabled by remote Transport');
    const stream = validateSctpStreamParameters(offered.sctpStreamParameters);
    const channel = await this.inTurn(() =>
      this.handler.receiveDataChannel(offered.label, stream, sctpParameters),
    );
    return new DataConsumer(offered, channel, this.signal);
  }

  async #receiveAll(offers: OfferedStream[]): Promise<Result<Consumer, unknown>[]> {
    try {
      const streams = offers.map(({ id, kind, rtpParameters }) => ({ trackId: id, kind, rtpParameters }));
      const transceivers = await this.handler.receive(streams);
      this.#addProbator(offers);
      return transceivers.map((transceiver, i) => this.#createConsumer(offers[i]!, transceiver));
    } catch (error) {
      this.closeIfBroken(error);
      if (this.closed || offers.length === 1) return offers.map(() => failed(error));
      const results: Result<Consumer, unknown>[] = [];
      for (const offer of offers) results.push(...(await this.#receiveAll([offer])));
      return results;
    }
  }

  #createConsumer(offer: OfferedStream, transceiver?: RTCRtpTransceiver) {
    if (!transceiver) return failed(new Error('new RTCRtpTransceiver not found'));
    const { mid, receiver } = transceiver;
    const stop = () =>
      void this.#stopReceiving(mid!).catch((error) => {
        if (!this.closed) log.warning(`could not stop receiving: ${error}`);
      });
    return ok(new Consumer(offer, receiver, stop, this.signal));
  }

  /**
   * Together with the first video, adds a stream on which the SFU sends padding to estimate the available bandwidth.
   */
  #addProbator(offers: OfferedStream[]) {
    const video = offers.find(({ kind }) => kind === 'video');
    if (!video || this.#hasProbator) return;
    this.#hasProbator = true;
    const rtpParameters = generateProbatorRtpParameters(video.rtpParameters);
    this.inTurn(() => this.handler.receive([{ trackId: 'probator', kind: 'video', rtpParameters }])).catch(
      (error) => {
        if (!this.closed) log.warning(`the SFU can't estimate the bandwidth: ${error}`);
      },
    );
  }
}
