import { RtcpSenderInfo, RtcpSrPacket, RtpHeader } from 'werift';
import { Flow } from './Flow';
import { Numbering } from './Numbering';
import type { MediaPacket, Producer } from './Producer';
import type { Transport } from './Transport';

export interface ConsumerOptions {
  ssrc: number;
  payloadType: number;
  rtx?: { ssrc: number; payloadType: number };
  /** The highest spatial layer to forward. */
  layer: number;
}

/** Forwards the packets of a producer to one receiver. */
export class Consumer {
  readonly flow = new Flow();
  packetsLost = 0;
  #started = false;
  /** The highest layer that is forwarded now. -1 before the first key frame. */
  #layer = -1;
  #numbering: Numbering;
  #retransmissions: number;

  constructor(
    readonly producer: Producer,
    readonly transport: Transport,
    readonly options: ConsumerOptions,
  ) {
    producer.consumers.add(this);
    // An ended stream may have had this SSRC. Its sequence numbers continue, because browsers drop repeated ones.
    this.#numbering = new Numbering(transport.highestSent(options.ssrc) + 1);
    this.#retransmissions = options.rtx ? transport.highestSent(options.rtx.ssrc) : 0;
  }

  /** Called when the receiver has accepted the stream. */
  start() {
    this.#started = true;
    this.requestKeyFrame();
  }

  requestKeyFrame() {
    if (this.#started && this.transport.connected) this.producer.requestKeyFrame();
  }

  preferLayer(layer: number) {
    if (layer === this.options.layer) return;
    this.options.layer = layer;
    this.requestKeyFrame();
  }

  forward(packet: MediaPacket) {
    if (!this.#started || !this.transport.connected) return;
    const number = this.#numbering.assign(packet.index, this.#isForwarded(packet));
    if (number === undefined) return;
    const { ssrc, payloadType } = this.options;
    this.flow.count(packet.payload.length);
    this.#send(packet, { ssrc, payloadType, sequenceNumber: number & 0xffff }, packet.payload);
  }

  /** Sends lost packets again, if the producer still has them. */
  retransmit(sequences: number[]) {
    const { rtx } = this.options;
    if (!rtx) return;
    for (const sequence of sequences) {
      const packet = this.producer.packet(this.#numbering.sourceOf(sequence) ?? -1);
      if (!packet) continue;
      const original = Buffer.alloc(2);
      original.writeUInt16BE(sequence);
      const numbered = { ...rtx, sequenceNumber: ++this.#retransmissions & 0xffff };
      this.#send(packet, numbered, Buffer.concat([original, packet.payload]));
    }
  }

  /** Forwards the publisher's clock, which the receiver needs to synchronise audio and video. */
  sendReport({ ntpTimestamp, rtpTimestamp }: RtcpSenderInfo) {
    if (!this.#started) return;
    const senderInfo = new RtcpSenderInfo({ ntpTimestamp, rtpTimestamp, packetCount: this.flow.packets });
    this.transport.sendRtcp(new RtcpSrPacket({ ssrc: this.options.ssrc, senderInfo }).serialize());
  }

  stats() {
    return { ...this.flow.stats(), packetsLost: this.packetsLost };
  }

  close() {
    this.producer.consumers.delete(this);
  }

  /**
   * Switches to another layer only at a key frame. Chromium 91 can't always decode a lower layer that begins at another
   * frame.
   */
  #isForwarded({ payload, position }: MediaPacket): boolean {
    if (this.producer.paused) return false;
    if (!position) return payload.length > 0;
    if (position.startsKeyFrame) this.#layer = this.options.layer;
    return position.spatial <= this.#layer;
  }

  #send({ marker, timestamp, position }: MediaPacket, fields: Partial<RtpHeader>, payload: Buffer) {
    const endsFrame = marker || (!!position?.endsLayer && position.spatial === this.#layer);
    this.transport.sendRtp(new RtpHeader({ ...fields, marker: endsFrame, timestamp }), payload);
  }
}
