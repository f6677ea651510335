import { RtcpReceiverInfo, type RtcpSenderInfo, type RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import type { MediaKind } from '../../../src/sfu/records/rtp';
import type { Consumer } from './Consumer';
import { Flow } from './Flow';
import { extendSequence } from './Srtp';
import { type LayerPosition, layerPosition } from './vp9';

const KEPT_PACKETS = 1024;
/** If more packets in a row are missing, a key frame is requested instead of these packets. */
const MAX_GAP = 300;
const KEY_FRAME_INTERVAL_MS = 300;
const MAX_REQUESTS = 10;
/** The largest number that fits into an RTCP report. */
const MAX_REPORTED_LOSS = 0x7fffff;

export interface ProducerOptions {
  kind: MediaKind;
  clockRate: number;
  ssrc: number;
  rtxSsrc?: number;
  /** The id of the header extension with the audio level. */
  levelExtension?: number;
}

/** A packet of a producer. `index` is the sequence number without rollovers. */
export interface MediaPacket {
  index: number;
  marker: boolean;
  timestamp: number;
  payload: Buffer;
  position?: LayerPosition;
}

/** The sender of a producer's packets. */
export interface Source {
  requestKeyFrame(): void;
  retransmit(sequences: number[]): void;
  close?(): void;
}

/** A published track. Receives its packets, requests lost ones, and passes them to the consumers. */
export class Producer {
  readonly consumers = new Set<Consumer>();
  readonly flow = new Flow();
  paused = false;
  /** The highest audio level since the last check: 0 is the loudest, 127 is silence. */
  peakLevel = 127;
  #highest = -1;
  #first = 0;
  #received = new Array<MediaPacket | undefined>(KEPT_PACKETS);
  /** How often each missing packet was requested. */
  #missing = new Map<number, number>();
  #keyFrameRequestedAt = Number.NEGATIVE_INFINITY;
  #isKeyFrameNeeded = false;
  #jitter = 0;
  #transit?: number;
  #senderReport?: { middle: number; at: number };
  #reported = { expected: 0, packets: 0 };

  constructor(
    readonly id: string,
    readonly options: ProducerOptions,
    private source: Source,
  ) {}

  receive(header: RtpHeader, payload: Buffer) {
    const isRetransmission = header.ssrc === this.options.rtxSsrc;
    if (isRetransmission && payload.length < 2) return; // padding
    const sequence = isRetransmission ? payload.readUInt16BE(0) : header.sequenceNumber;
    const index = Math.max(0, extendSequence(this.#highest < 0 ? sequence : this.#highest, sequence));
    if (!this.#isNew(index)) return;
    const { marker, timestamp } = header;
    const content = isRetransmission ? payload.subarray(2) : payload;
    const position = this.options.kind === 'video' && content.length ? layerPosition(content) : undefined;
    const packet = { index, marker, timestamp, payload: content, position };
    this.#received[index % KEPT_PACKETS] = packet;
    if (position?.startsKeyFrame) this.#isKeyFrameNeeded = false;
    this.flow.count(payload.length);
    if (!isRetransmission) this.#measureJitter(timestamp);
    this.#measureLevel(header);
    for (const consumer of this.consumers) consumer.forward(packet);
  }

  close() {
    this.source.close?.();
  }

  /** Returns a recent packet for a retransmission. */
  packet(index: number): MediaPacket | undefined {
    const packet = this.#received[index % KEPT_PACKETS];
    return packet?.index === index ? packet : undefined;
  }

  /** Requests a frame that can be decoded without earlier ones. */
  requestKeyFrame() {
    this.#isKeyFrameNeeded = this.options.kind === 'video';
    this.#sendKeyFrameRequest();
  }

  /** Repeats the requests for missing packets and key frames. */
  repeatRequests() {
    this.#sendKeyFrameRequest();
    this.#requestMissing();
  }

  #sendKeyFrameRequest() {
    const now = clock.elapsed();
    if (!this.#isKeyFrameNeeded || now - this.#keyFrameRequestedAt < KEY_FRAME_INTERVAL_MS) return;
    this.#keyFrameRequestedAt = now;
    this.source.requestKeyFrame();
  }

  /** After several unsuccessful requests for a packet, requests a key frame instead. */
  #requestMissing() {
    if (this.#missing.size === 0) return;
    for (const [index, times] of this.#missing) {
      if (times < MAX_REQUESTS && index > this.#highest - KEPT_PACKETS) this.#missing.set(index, times + 1);
      else {
        this.#missing.delete(index);
        this.requestKeyFrame();
      }
    }
    if (this.options.kind === 'video') {
      this.source.retransmit([...this.#missing.keys()].map((index) => index & 0xffff));
    }
  }

  onSenderReport(info: RtcpSenderInfo) {
    this.#senderReport = { middle: Number((info.ntpTimestamp >> 16n) & 0xffffffffn), at: clock.elapsed() };
    for (const consumer of this.consumers) consumer.sendReport(info);
  }

  /** Returns the RTCP receiver report for the publisher. */
  report(): RtcpReceiverInfo {
    const expected = this.#expected - this.#reported.expected;
    const lost = expected - (this.flow.packets - this.#reported.packets);
    this.#reported = { expected: this.#expected, packets: this.flow.packets };
    const last = this.#senderReport;
    return new RtcpReceiverInfo({
      ssrc: this.options.ssrc,
      fractionLost: expected > 0 ? Math.min(255, Math.floor((Math.max(0, lost) / expected) * 256)) : 0,
      packetsLost: Math.min(MAX_REPORTED_LOSS, this.#lost),
      highestSequence: Math.max(0, this.#highest) >>> 0,
      jitter: Math.round(this.#jitter),
      lsr: last?.middle ?? 0,
      dlsr: last ? Math.round(((clock.elapsed() - last.at) * 65536) / 1000) >>> 0 : 0,
    });
  }

  stats() {
    const jitter = Math.round((this.#jitter * 1000) / this.options.clockRate);
    return { ...this.flow.stats(), packetsLost: this.#lost, jitter };
  }

  get #expected() {
    return this.#highest < 0 ? 0 : this.#highest - this.#first + 1;
  }

  get #lost() {
    return Math.max(0, this.#expected - this.flow.packets);
  }

  /** Records the missing packets before this one. Returns `false` for a duplicate. */
  #isNew(index: number): boolean {
    if (this.#highest < 0) this.#first = this.#highest = index;
    else if (index <= this.#highest) return this.#missing.delete(index);
    const before = this.#highest;
    this.#highest = index;
    if (index - before > MAX_GAP) {
      this.#missing.clear();
      this.requestKeyFrame();
    } else if (index - before > 1) {
      for (let missing = before + 1; missing < index; missing++) this.#missing.set(missing, 0);
      this.#requestMissing();
    }
    return true;
  }

  #measureJitter(timestamp: number) {
    const transit = (clock.elapsed() * this.options.clockRate) / 1000 - timestamp;
    const change = Math.abs(transit - (this.#transit ?? transit));
    this.#transit = transit;
    if (change < this.options.clockRate) this.#jitter += (change - this.#jitter) / 16;
  }

  #measureLevel({ extensions }: RtpHeader) {
    const level = extensions.find(({ id }) => id === this.options.levelExtension)?.payload[0];
    if (level !== undefined) this.peakLevel = Math.min(this.peakLevel, level & 0x7f);
  }
}
