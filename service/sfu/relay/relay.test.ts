import { afterEach, beforeEach, expect, test } from 'vitest';
import { RtcpRrPacket, RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import { TestTime } from '../../../src/core/TestTime';
import { Consumer } from './Consumer';
import { Handshake } from './Handshake';
import { Producer } from './Producer';
import type { Transport } from './Transport';

const SOURCE = 10;
const REPEATED = 11;

let time: TestTime;
let asked: (number[] | 'key frame')[];
let got: { header: RtpHeader; payload: Buffer }[];
let producer: Producer;
let consumer: Consumer;

beforeEach(() => {
  time = new TestTime();
  asked = [];
  got = [];
  producer = new Producer(
    'camera',
    { kind: 'video', clockRate: 90_000, ssrc: SOURCE, rtxSsrc: REPEATED },
    { requestKeyFrame: () => asked.push('key frame'), requestAgain: (lost) => asked.push(lost) },
  );
  const transport = {
    connected: true,
    sendRtp: (header: RtpHeader, payload: Buffer) => got.push({ header, payload }),
  } as unknown as Transport;
  const rtx = { ssrc: 21, payloadType: 102 };
  consumer = new Consumer(producer, transport, { ssrc: 20, payloadType: 101, rtx, layer: 1 });
  consumer.start();
});
afterEach(() => clock.use());

/** One picture of three layers, a packet each; the last one ends it. */
function picture(first: number, { key = false, lost = [] as number[] } = {}) {
  for (const layer of [0, 1, 2]) {
    if (lost.includes(layer)) continue;
    const flags = 0x20 | 0x0c | (key ? 0 : 0x40);
    const header = new RtpHeader({
      ssrc: SOURCE,
      sequenceNumber: (first + layer) & 0xffff,
      marker: layer === 2,
    });
    producer.receive(header, Buffer.of(flags, layer << 1, first & 0xff, layer));
  }
}

const numbers = () => got.map(({ header }) => header.sequenceNumber);

test('a receiver gets its layers from the first key picture on, numbered without gaps', () => {
  picture(65_530);
  expect(got).toEqual([]);
  picture(65_533, { key: true });
  picture(0);
  expect(numbers()).toEqual([1, 2, 3, 4].map((number) => number + numbers()[0]! - 1));
  expect(got.map(({ payload }) => payload[3])).toEqual([0, 1, 0, 1]);
  expect(got.map(({ header }) => header.marker)).toEqual([false, true, false, true]);
});

test('what was lost on the way in is asked for, takes its place when it comes, and is given up at last', async () => {
  picture(100, { key: true });
  picture(103, { lost: [0] });
  expect(asked.pop()).toEqual([103]);
  const header = new RtpHeader({ ssrc: REPEATED, sequenceNumber: 7 });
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
  asked = [];
  picture(106, { lost: [1] });
  for (let times = 0; times < 12; times++) producer.repeatRequests();
  await time.advance(300);
  expect(asked).toContain('key frame');
  expect(producer.report()).toMatchObject({ packetsLost: 1 });
});

test('what was lost on the way out is sent again under its old number', () => {
  picture(100, { key: true });
  picture(103);
  const [, , lost] = numbers();
  consumer.repeat([lost!, 9999]);
  const { header, payload } = got.pop()!;
  expect(header).toMatchObject({ ssrc: 21, payloadType: 102 });
  expect([payload.readUInt16BE(0), payload[4]]).toEqual([lost, 103]);
  expect(got).toHaveLength(4);
});

test('numbers that jump about can still be reported', () => {
  for (let first = 0; first < 600 * 30_000; first += 30_000) picture(first);
  const report = new RtcpRrPacket({ ssrc: 1, reports: [producer.report()] });
  expect(() => report.serialize()).not.toThrow();
});

test('of a handshake the DTLS stack gets each message whole, once and in its place', () => {
  const text = ['hello', 'key'];
  /** One packet with these parts of messages: number, from, to. */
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
  /** Who has not heard the answer says it again. */
  expect(taken([0, 0, 5], [1, 0, 3])).toEqual(['hello', 'key']);
  expect(taken([0, 0, 5])).toEqual([]);
});
