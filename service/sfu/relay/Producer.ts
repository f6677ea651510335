import { RtcpReceiverInfo, type RtcpSenderInfo, type RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import type { MediaKind } from '../../../src/sfu/records/rtp';
import type { Consumer } from './Consumer';
import { Flow } from './Flow';
import { extendSequence } from './Srtp';
import { type LayerPosition, layerPosition } from './vp9';

const REMEMBERED = 1024;
/** After a longer gap there is more to ask for than a new picture costs. */
const LONGEST_GAP = 300;
const KEY_FRAME_PAUSE = 300;
const REPEATED_REQUESTS = 10;
/** A report has no room for more. */
const MOST_LOST = 0x7fffff;

export interface ProducerOptions {
  kind: MediaKind;
  clockRate: number;
  ssrc: number;
  rtxSsrc?: number;
  /** The id under which its packets carry the audio level. */
  levelExtension?: number;
}

/** One packet of a producer; `index` is its sequence number without rollovers. */
export interface MediaPacket {
  index: number;
  marker: boolean;
  timestamp: number;
  payload: Buffer;
  position?: LayerPosition;
}

/** Where a producer's packets come from. */
export interface Source {
  requestKeyFrame(): void;
  requestAgain(sequences: number[]): void;
  close?(): void;
}

/** One published track: what has come of it, what is missing, and who gets it. */
export class Producer {
  readonly consumers = new Set<Consumer>();
  readonly flow = new Flow();
  paused = false;
  /** How loud it was at most since the last look: 0 is the loudest, 127 silence. */
  peakLevel = 127;
  #highest = -1;
  #first = 0;
  #received = new Array<MediaPacket | undefined>(REMEMBERED);
  /** How often each missing packet was asked for. */
  #missing = new Map<number, number>();
  #keyFrameAsked = Number.NEGATIVE_INFINITY;
  #keyFrameWanted = false;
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
    const again = header.ssrc === this.options.rtxSsrc;
    if (again && payload.length < 2) return; // padding
    const sequence = again ? payload.readUInt16BE(0) : header.sequenceNumber;
    const index = Math.max(0, extendSequence(this.#highest < 0 ? sequence : this.#highest, sequence));
    if (!this.#isNew(index)) return;
    const { marker, timestamp } = header;
    const content = again ? payload.subarray(2) : payload;
    const position = this.options.kind === 'video' && content.length ? layerPosition(content) : undefined;
    const packet = { index, marker, timestamp, payload: content, position };
    this.#received[index % REMEMBERED] = packet;
    if (position?.startsKeyPicture) this.#keyFrameWanted = false;
    this.flow.count(payload.length);
    if (!again) this.#measureJitter(timestamp);
    this.#measureLevel(header);
    for (const consumer of this.consumers) consumer.forward(packet);
  }

  close() {
    this.source.close?.();
  }

  /** A packet that came lately, to send it again. */
  packet(index: number): MediaPacket | undefined {
    const packet = this.#received[index % REMEMBERED];
    return packet?.index === index ? packet : undefined;
  }

  /** Somebody needs a picture that can be decoded by itself. */
  requestKeyFrame() {
    this.#keyFrameWanted = this.options.kind === 'video';
    this.#askForKeyFrame();
  }

  /** Asks again for what has not come yet. */
  repeatRequests() {
    this.#askForKeyFrame();
    this.#askForMissing();
  }

  #askForKeyFrame() {
    const now = clock.elapsed();
    if (!this.#keyFrameWanted || now - this.#keyFrameAsked < KEY_FRAME_PAUSE) return;
    this.#keyFrameAsked = now;
    this.source.requestKeyFrame();
  }

  /** Packets that were asked for in vain are given up. */
  #askForMissing() {
    if (this.#missing.size === 0) return;
    for (const [index, times] of this.#missing) {
      if (times < REPEATED_REQUESTS && index > this.#highest - REMEMBERED)
        this.#missing.set(index, times + 1);
      else {
        this.#missing.delete(index);
        this.requestKeyFrame();
      }
    }
    if (this.options.kind === 'video') {
      this.source.requestAgain([...this.#missing.keys()].map((index) => index & 0xffff));
    }
  }

  onSenderReport(info: RtcpSenderInfo) {
    this.#senderReport = { middle: Number((info.ntpTimestamp >> 16n) & 0xffffffffn), at: clock.elapsed() };
    for (const consumer of this.consumers) consumer.sendReport(info);
  }

  /** What the publisher is told of how its packets arrive. */
  report(): RtcpReceiverInfo {
    const expected = this.#expected - this.#reported.expected;
    const lost = expected - (this.flow.packets - this.#reported.packets);
    this.#reported = { expected: this.#expected, packets: this.flow.packets };
    const last = this.#senderReport;
    return new RtcpReceiverInfo({
      ssrc: this.options.ssrc,
      fractionLost: expected > 0 ? Math.min(255, Math.floor((Math.max(0, lost) / expected) * 256)) : 0,
      packetsLost: Math.min(MOST_LOST, this.#lost),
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

  /** Notes what is missing before a packet; false for one that came already. */
  #isNew(index: number): boolean {
    if (this.#highest < 0) this.#first = this.#highest = index;
    else if (index <= this.#highest) return this.#missing.delete(index);
    const before = this.#highest;
    this.#highest = index;
    if (index - before > LONGEST_GAP) {
      this.#missing.clear();
      this.requestKeyFrame();
    } else if (index - before > 1) {
      for (let missing = before + 1; missing < index; missing++) this.#missing.set(missing, 0);
      this.#askForMissing();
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
