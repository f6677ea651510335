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
import { Producer, type ProducerOptions, type Source } from './Producer';
import { recordedAudio, recordedVideo } from './recordedProducers';
import { Transport } from './Transport';

/** The SSRC of the relay's own reports. */
const OWN_SSRC = 1;
/** The bandwidth that publishers may use, as mantissa and exponent: 20 Mbit/s. */
const BITRATE = { brMantissa: 78125, brExp: 8 };
/** A microphone whose audio level is below this number is speaking. 0 is the loudest, and 127 is silence. */
const SPEAKING_LEVEL = 50;
/** A microphone counts as this much quieter with each check, until it is loud again. */
const LEVEL_DECAY = 15;

/** A transport with its streams, by SSRC. */
interface Connection {
  transport: Transport;
  producers: Map<number, Producer>;
  consumers: Map<number, Consumer>;
}

/** Receives the streams of publishers and forwards them to their consumers. It doesn't know rooms and members. */
export class MediaRelay {
  #connections = new Map<string, Connection>();
  #producers = new Map<string, Producer>();
  #consumers = new Map<string, Consumer>();
  #speaking = '';

  /** `onSpeaking` gets the ids of the producers that are speaking, the loudest first. */
  constructor(private onSpeaking: (producerIds: string[]) => void) {
    clock.every(100, () => {
      for (const producer of this.#producers.values()) producer.repeatRequests();
    });
    clock.every(500, () => this.#updateSpeakers());
    clock.every(1000, () => this.#report());
  }

  openTransport(id: string, isFirefox = false): Promise<TransportDescription> {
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
    return connection.transport.open(isFirefox);
  }

  connectTransport(id: string, dtls: DtlsParameters) {
    this.#connections.get(id)?.transport.connect(dtls);
  }

  restartIce(id: string) {
    return this.#connections.get(id)?.transport.restartIce();
  }

  setLoss(id: string, lossRate: number) {
    const connection = this.#connections.get(id);
    if (connection) connection.transport.lossRate = lossRate;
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
    const producer = new Producer(id, options, sourceOf(connection.transport, options.ssrc));
    this.#producers.set(id, producer);
    connection.producers.set(options.ssrc, producer);
    if (options.rtxSsrc) connection.producers.set(options.rtxSsrc, producer);
  }

  /** Publishes the recorded media of a simulated member. */
  produceRecorded(id: string, kind: MediaKind) {
    this.#producers.set(id, kind === 'video' ? recordedVideo(id) : recordedAudio(id));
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

  /** Prepares a stream for a receiver. `startConsumer` starts it. */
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
    this.#consumers.get(consumerId)?.preferLayer(layer);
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

  /** Lowers the level of each speaker gradually, so that a short pause doesn't count as silence. */
  #updateSpeakers() {
    const speakers = [...this.#producers.values()]
      .filter(({ paused, peakLevel }) => !paused && peakLevel < SPEAKING_LEVEL)
      .sort((a, b) => a.peakLevel - b.peakLevel)
      .map(({ id }) => id);
    for (const producer of this.#producers.values()) {
      producer.peakLevel = Math.min(127, producer.peakLevel + LEVEL_DECAY);
    }
    if (speakers.join() === this.#speaking) return;
    this.#speaking = speakers.join();
    this.onSpeaking(speakers);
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

const sourceOf = (transport: Transport, ssrc: number): Source => ({
  requestKeyFrame() {
    const feedback = new PictureLossIndication({ senderSsrc: OWN_SSRC, mediaSsrc: ssrc });
    transport.sendRtcp(new RtcpPayloadSpecificFeedback({ feedback }).serialize());
  },
  retransmit(lost) {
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
      consumers.get(packet.feedback.mediaSourceSsrc)?.retransmit(packet.feedback.lost);
    }
    if (packet instanceof RtcpPayloadSpecificFeedback && packet.feedback instanceof PictureLossIndication) {
      consumers.get(packet.feedback.mediaSsrc)?.requestKeyFrame();
    }
  }
}

/** Splits a compound RTCP packet, because the parser reads only one packet at a time. */
function splitReports(compound: Buffer): Buffer[] {
  const packets: Buffer[] = [];
  for (let at = 0; at + 4 <= compound.length; ) {
    const end = at + 4 * (compound.readUInt16BE(at + 2) + 1);
    packets.push(compound.subarray(at, end));
    at = end;
  }
  return packets;
}
