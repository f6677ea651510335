import { afterEach, beforeEach, expect, test } from 'vitest';
import { RtcpRrPacket, RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import { TestTime } from '../../../src/core/TestTime';
import { Consumer } from './Consumer';
import { Handshake } from './Handshake';
import { Producer } from './Producer';
import type { Transport } from './Transport';

const SSRC = 10;
const RTX_SSRC = 11;

let time: TestTime;
let requested: (number[] | 'key frame')[];
let forwarded: { header: RtpHeader; payload: Buffer }[];
let producer: Producer;
let transport: Transport;
let consumer: Consumer;

beforeEach(() => {
  time = new TestTime();
  requested = [];
  forwarded = [];
  producer = new Producer(
    'camera',
    { kind: 'video', clockRate: 90_000, ssrc: SSRC, rtxSsrc: RTX_SSRC },
    { requestKeyFrame: () => requested.push('key frame'), retransmit: (lost) => requested.push(lost) },
  );
  transport = {
    connected: true,
    highestSent: (ssrc: number) =>
      forwarded.findLast(({ header }) => header.ssrc === ssrc)?.header.sequenceNumber ?? 0,
    sendRtp: (header: RtpHeader, payload: Buffer) => forwarded.push({ header, payload }),
  } as unknown as Transport;
  const rtx = { ssrc: 21, payloadType: 102 };
  consumer = new Consumer(producer, transport, { ssrc: 20, payloadType: 101, rtx, layer: 1 });
  consumer.start();
});
afterEach(() => clock.use());

/** Receives a frame with three layers, each in one packet. */
function receiveFrame(first: number, { key = false, lost = [] as number[] } = {}) {
  for (const layer of [0, 1, 2]) {
    if (lost.includes(layer)) continue;
    const flags = 0x20 | 0x0c | (key ? 0 : 0x40);
    const header = new RtpHeader({
      ssrc: SSRC,
      sequenceNumber: (first + layer) & 0xffff,
      marker: layer === 2,
    });
    producer.receive(header, Buffer.of(flags, layer << 1, first & 0xff, layer));
  }
}

const numbers = () => forwarded.map(({ header }) => header.sequenceNumber);

test('starts with a key frame, and numbers the packets of the requested layers without gaps', () => {
  receiveFrame(65_530);
  expect(forwarded).toEqual([]);
  receiveFrame(65_533, { key: true });
  receiveFrame(0);
  expect(numbers()).toEqual([1, 2, 3, 4].map((number) => number + numbers()[0]! - 1));
  expect(forwarded.map(({ payload }) => payload[3])).toEqual([0, 1, 0, 1]);
  expect(forwarded.map(({ header }) => header.marker)).toEqual([false, true, false, true]);
});

test('requests lost packets of a publisher, and finally a key frame', async () => {
  receiveFrame(100, { key: true });
  receiveFrame(103, { lost: [0] });
  expect(requested.pop()).toEqual([103]);
  const header = new RtpHeader({ ssrc: RTX_SSRC, sequenceNumber: 7 });
  const payload = Buffer.of(0, 103, 0x20 | 0x0c | 0x40, 0, 103, 0);
  producer.receive(header, payload);
  producer.receive(header, payload);
  expect(
    numbers()
      .slice(2)
      .map((number) => number - numbers()[0]!),
  ).toEqual([3, 2]);
  expect(producer.stats()).toMatchObject({ packetsLost: 0, packetCount: 6 });

  await time.advance(300);
  requested = [];
  receiveFrame(106, { lost: [1] });
  for (let times = 0; times < 12; times++) producer.repeatRequests();
  await time.advance(300);
  expect(requested).toContain('key frame');
  expect(producer.report()).toMatchObject({ packetsLost: 1 });
});

test('retransmits packets that a receiver has lost', () => {
  receiveFrame(100, { key: true });
  receiveFrame(103);
  const [, , lost] = numbers();
  consumer.retransmit([lost!, 9999]);
  const { header, payload } = forwarded.pop()!;
  expect(header).toMatchObject({ ssrc: 21, payloadType: 102 });
  expect([payload.readUInt16BE(0), payload[4]]).toEqual([lost, 103]);
  expect(forwarded).toHaveLength(4);
});

test('continues the sequence numbers of an ended stream that had the same SSRC', () => {
  const sendAndRetransmit = (first: number) => {
    receiveFrame(first, { key: true });
    consumer.retransmit([numbers().at(-1)!]);
  };
  sendAndRetransmit(100);
  consumer.close();
  consumer = new Consumer(producer, transport, consumer.options);
  consumer.start();
  sendAndRetransmit(103);
  const sent = forwarded.map(({ header }) => [header.ssrc, header.sequenceNumber]);
  const [media, retransmission] = [sent[0]![1]!, sent[2]![1]!];
  expect(sent.slice(3)).toEqual([
    [20, media + 2],
    [20, media + 3],
    [21, retransmission + 1],
  ]);
});

test('reports the maximum of RTCP if more packets were lost', () => {
  for (let first = 0; first < 600 * 30_000; first += 30_000) receiveFrame(first);
  const report = new RtcpRrPacket({ ssrc: 1, reports: [producer.report()] });
  expect(() => report.serialize()).not.toThrow();
});

test('reassembles handshake messages, and removes duplicates', () => {
  const text = ['hello', 'key'];
  /** Returns a packet with these parts of messages. */
  const packet = (...parts: [number: number, from: number, to: number][]) => {
    const messages = parts.map(([number, from, to]) => {
      const header = Buffer.from([1, 0, 0, text[number]!.length, 0, number, 0, 0, from, 0, 0, to - from]);
      return Buffer.concat([header, Buffer.from(text[number]!.slice(from, to))]);
    });
    const record = Buffer.alloc(13);
    record[0] = 22;
    record[12] = Buffer.concat(messages).length;
    return Buffer.concat([record, ...messages]);
  };
  const handshake = new Handshake();
  const taken = (...parts: Parameters<typeof packet>) =>
    handshake.take(packet(...parts)).map((record) => String(record.subarray(25)));
  expect(taken([0, 2, 5])).toEqual([]);
  expect(taken([0, 0, 2])).toEqual([]);
  expect(taken([1, 0, 3])).toEqual([]);
  expect(taken([0, 0, 2], [0, 2, 5])).toEqual(['hello']);
  // the browser repeats its last message if the response was lost
  expect(taken([0, 0, 5], [1, 0, 3])).toEqual(['hello', 'key']);
  expect(taken([0, 0, 5])).toEqual([]);
});
