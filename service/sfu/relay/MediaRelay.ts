import {
  GenericNack,
  PictureLossIndication,
  ReceiverEstimatedMaxBitrate,
  RtcpPacketConverter,
  RtcpPayloadSpecificFeedback,
  RtcpRrPacket,
  RtcpSrPacket,
  RtcpTransportLayerFeedback,
} from 'werift';
import { clock } from '../../../src/core/clock';
import type { MediaKind } from '../../../src/sfu/records/rtp';
import type { DtlsParameters, TransportDescription } from '../../../src/sfu/records/transport';
import { Consumer, type ConsumerOptions } from './Consumer';
import { filmedProducer, speakingProducer } from './crowd';
import { Producer, type ProducerOptions, type Source } from './Producer';
import { Transport } from './Transport';

/** The source that the relay's own reports come from. */
const OWN_SSRC = 1;
/** What the way to the relay bears, as a number below 2^18 and a power of two: 20 Mbit/s on one machine. */
const BITRATE = { brMantissa: 78125, brExp: 8 };
/** Audio levels count down from 127, silence: below this somebody speaks. */
const SPEAKING = 50;
const FADING = 15;

/** A browser's connection with the streams that run over it, by their sources. */
interface Connection {
  transport: Transport;
  producers: Map<number, Producer>;
  consumers: Map<number, Consumer>;
}

/** Takes in what browsers publish and passes it on to those who want it. Knows no rooms and no people. */
export class MediaRelay {
  #connections = new Map<string, Connection>();
  #producers = new Map<string, Producer>();
  #consumers = new Map<string, Consumer>();
  #speaking = '';

  /** `onSpeaking` is told the producers that can be heard, the loudest first. */
  constructor(private onSpeaking: (producerIds: string[]) => void) {
    clock.every(100, () => {
      for (const producer of this.#producers.values()) producer.repeatRequests();
    });
    clock.every(500, () => this.#listen());
    clock.every(1000, () => this.#report());
  }

  openTransport(id: string): Promise<TransportDescription> {
    const connection: Connection = {
      producers: new Map(),
      consumers: new Map(),
      transport: new Transport(id, {
        onConnected: () => {
          for (const consumer of connection.consumers.values()) consumer.requestKeyFrame();
        },
        onRtp: (header, payload) => connection.producers.get(header.ssrc)?.receive(header, payload),
        onRtcp: (packet) => receiveReports(connection, packet),
      }),
    };
    this.#connections.set(id, connection);
    return connection.transport.open();
  }

  connectTransport(id: string, dtls: DtlsParameters) {
    this.#connections.get(id)?.transport.connect(dtls);
  }

  restartIce(id: string) {
    return this.#connections.get(id)?.transport.restartIce();
  }

  setLoss(id: string, share: number) {
    const connection = this.#connections.get(id);
    if (connection) connection.transport.loss = share;
  }

  closeTransport(id: string) {
    this.#connections.get(id)?.transport.close();
    this.#connections.delete(id);
  }

  close() {
    for (const id of [...this.#connections.keys()]) this.closeTransport(id);
    for (const id of [...this.#consumers.keys()]) this.closeConsumer(id);
    for (const id of [...this.#producers.keys()]) this.closeProducer(id);
  }

  produce(id: string, transportId: string, options: ProducerOptions) {
    const connection = this.#connections.get(transportId);
    if (!connection) return;
    const producer = new Producer(id, options, askPublisher(connection.transport, options.ssrc));
    this.#producers.set(id, producer);
    connection.producers.set(options.ssrc, producer);
    if (options.rtxSsrc) connection.producers.set(options.rtxSsrc, producer);
  }

  /** Publishes a member of a test crowd, who has no browser. */
  produceRecorded(id: string, kind: MediaKind) {
    this.#producers.set(id, kind === 'video' ? filmedProducer(id) : speakingProducer(id));
  }

  setPaused(producerId: string, paused: boolean) {
    const producer = this.#producers.get(producerId);
    if (producer) producer.paused = paused;
  }

  closeProducer(id: string) {
    const producer = this.#producers.get(id);
    if (!producer) return;
    producer.close();
    this.#producers.delete(id);
    for (const { producers } of this.#connections.values()) {
      for (const [ssrc, one] of producers) if (one === producer) producers.delete(ssrc);
    }
  }

  /** Prepares what a receiver gets; nothing is sent before `startConsumer`. */
  consume(id: string, producerId: string, transportId: string, options: ConsumerOptions) {
    const producer = this.#producers.get(producerId);
    const connection = this.#connections.get(transportId);
    if (!producer || !connection) return;
    const consumer = new Consumer(producer, connection.transport, options);
    this.#consumers.set(id, consumer);
    connection.consumers.set(options.ssrc, consumer);
  }

  startConsumer(id: string) {
    this.#consumers.get(id)?.start();
  }

  preferLayer(consumerId: string, layer: number) {
    this.#consumers.get(consumerId)?.prefer(layer);
  }

  closeConsumer(id: string) {
    const consumer = this.#consumers.get(id);
    if (!consumer) return;
    consumer.close();
    this.#consumers.delete(id);
    this.#connections.get(consumer.transport.id)?.consumers.delete(consumer.options.ssrc);
  }

  producerStats(id: string) {
    return this.#producers.get(id)?.stats();
  }

  consumerStats(id: string) {
    return this.#consumers.get(id)?.stats();
  }

  /** A voice fades for a moment, so that a breath does not count as silence. */
  #listen() {
    const speaking = [...this.#producers.values()]
      .filter(({ paused, peakLevel }) => !paused && peakLevel < SPEAKING)
      .sort((a, b) => a.peakLevel - b.peakLevel)
      .map(({ id }) => id);
    for (const producer of this.#producers.values()) {
      producer.peakLevel = Math.min(127, producer.peakLevel + FADING);
    }
    if (speaking.join() === this.#speaking) return;
    this.#speaking = speaking.join();
    this.onSpeaking(speaking);
  }

  #report() {
    for (const { flow } of [...this.#producers.values(), ...this.#consumers.values()]) flow.measure();
    for (const connection of this.#connections.values()) reportTo(connection);
  }
}

function reportTo({ transport, producers }: Connection) {
  if (producers.size === 0) return;
  const reports = [...new Set(producers.values())].map((producer) => producer.report());
  transport.sendRtcp(new RtcpRrPacket({ ssrc: OWN_SSRC, reports }).serialize());
  const ssrcFeedbacks = [...producers.keys()];
  const feedback = new ReceiverEstimatedMaxBitrate({
    ...BITRATE,
    senderSsrc: OWN_SSRC,
    ssrcNum: ssrcFeedbacks.length,
    ssrcFeedbacks,
  });
  transport.sendRtcp(new RtcpPayloadSpecificFeedback({ feedback }).serialize());
}

const askPublisher = (transport: Transport, ssrc: number): Source => ({
  requestKeyFrame() {
    const feedback = new PictureLossIndication({ senderSsrc: OWN_SSRC, mediaSsrc: ssrc });
    transport.sendRtcp(new RtcpPayloadSpecificFeedback({ feedback }).serialize());
  },
  requestAgain(lost) {
    const feedback = new GenericNack({ senderSsrc: OWN_SSRC, mediaSourceSsrc: ssrc, lost });
    transport.sendRtcp(new RtcpTransportLayerFeedback({ feedback }).serialize());
  },
});

function receiveReports({ producers, consumers }: Connection, compound: Buffer) {
  for (const packet of splitReports(compound).flatMap(RtcpPacketConverter.deSerialize)) {
    if (packet instanceof RtcpSrPacket) producers.get(packet.ssrc)?.onSenderReport(packet.senderInfo);
    if (packet instanceof RtcpSrPacket || packet instanceof RtcpRrPacket) {
      for (const { ssrc, packetsLost } of packet.reports) {
        const consumer = consumers.get(ssrc);
        if (consumer) consumer.packetsLost = packetsLost;
      }
    }
    if (packet instanceof RtcpTransportLayerFeedback && packet.feedback instanceof GenericNack) {
      consumers.get(packet.feedback.mediaSourceSsrc)?.repeat(packet.feedback.lost);
    }
    if (packet instanceof RtcpPayloadSpecificFeedback && packet.feedback instanceof PictureLossIndication) {
      consumers.get(packet.feedback.mediaSsrc)?.requestKeyFrame();
    }
  }
}

/** The packets of a compound one by one: the reader takes what follows a packet for a part of it. */
function splitReports(compound: Buffer): Buffer[] {
  const packets: Buffer[] = [];
  for (let at = 0; at + 4 <= compound.length; ) {
    const end = at + 4 * (compound.readUInt16BE(at + 2) + 1);
    packets.push(compound.subarray(at, end));
    at = end;
  }
  return packets;
}
