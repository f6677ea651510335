import { RtcpSenderInfo, RtcpSrPacket, RtpHeader } from 'werift';
import { Flow } from './Flow';
import { Numbering } from './Numbering';
import type { MediaPacket, Producer } from './Producer';
import type { Transport } from './Transport';

export interface ConsumerOptions {
  ssrc: number;
  payloadType: number;
  rtx?: { ssrc: number; payloadType: number };
  /** The highest spatial layer wanted. */
  layer: number;
}

/** What one receiver gets of a producer. */
export class Consumer {
  readonly flow = new Flow();
  packetsLost = 0;
  #started = false;
  /** The layers up to this one are sent; nothing before the first key picture. */
  #layer = -1;
  #numbering = new Numbering();
  #repeated = 0;

  constructor(
    readonly producer: Producer,
    readonly transport: Transport,
    readonly options: ConsumerOptions,
  ) {
    producer.consumers.add(this);
  }

  /** The receiver is ready for it. */
  start() {
    this.#started = true;
    this.requestKeyFrame();
  }

  requestKeyFrame() {
    if (this.#started && this.transport.connected) this.producer.requestKeyFrame();
  }

  prefer(layer: number) {
    const more = layer > this.options.layer;
    this.options.layer = layer;
    if (more) this.requestKeyFrame();
  }

  forward(packet: MediaPacket) {
    if (!this.#started || !this.transport.connected) return;
    const number = this.#numbering.assign(packet.index, this.#wants(packet));
    if (number === undefined) return;
    const { ssrc, payloadType } = this.options;
    this.flow.count(packet.payload.length);
    this.#send(packet, { ssrc, payloadType, sequenceNumber: number & 0xffff }, packet.payload);
  }

  /** Sends again what the receiver misses, as far as it is still there. */
  repeat(sequences: number[]) {
    const { rtx } = this.options;
    if (!rtx) return;
    for (const sequence of sequences) {
      const packet = this.producer.packet(this.#numbering.sourceOf(sequence) ?? -1);
      if (!packet) continue;
      const original = Buffer.alloc(2);
      original.writeUInt16BE(sequence);
      const numbered = { ...rtx, sequenceNumber: ++this.#repeated & 0xffff };
      this.#send(packet, numbered, Buffer.concat([original, packet.payload]));
    }
  }

  /** Passes the publisher's clock on, by which sound and picture are kept together. */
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

  /** Layers are added at a key picture only, and left out from any picture on. */
  #wants({ payload, position }: MediaPacket): boolean {
    if (this.producer.paused) return false;
    if (!position) return payload.length > 0;
    const { layer } = this.options;
    if (position.startsKeyPicture || (position.startsPicture && layer < this.#layer)) this.#layer = layer;
    return position.spatial <= this.#layer;
  }

  #send({ marker, timestamp, position }: MediaPacket, fields: Partial<RtpHeader>, payload: Buffer) {
    const endsPicture = marker || (!!position?.endsLayer && position.spatial === this.#layer);
    this.transport.sendRtp(new RtpHeader({ ...fields, marker: endsPicture, timestamp }), payload);
  }
}
