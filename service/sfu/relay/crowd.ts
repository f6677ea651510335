import { RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import { Producer, type Source } from './Producer';
import { aVoice, nextPerson } from './recordings';

const PACKET_SIZE = 1100;
const SPEAKING_LEVEL = 25;
const LEVEL_EXTENSION = 1;
const LONGEST_SILENCE = 20_000;
const MOST_SPEAKING = 2;

/** Somebody who is seen without a browser: the recorded picture runs while anybody watches. */
export function filmedProducer(id: string): Producer {
  const { rate, frames } = nextPerson();
  let running: AbortController | undefined;
  let frame = 0;
  let pictures = 0;
  let sequenceNumber = 0;
  const stop = () => {
    running?.abort();
    running = undefined;
  };
  const show = () => {
    if (producer.consumers.size === 0) return stop();
    const timestamp = (pictures * 90_000) / rate;
    for (const payload of vp9Packets(frames[frame]!, pictures, frame === 0)) {
      const marker = (payload[0]! & 0x04) !== 0;
      producer.receive(
        new RtpHeader({ sequenceNumber: sequenceNumber++ & 0xffff, timestamp, marker }),
        payload,
      );
    }
    pictures++;
    frame = (frame + 1) % frames.length;
  };
  const source: Source = {
    requestKeyFrame() {
      frame = 0;
      if (running) return;
      running = new AbortController();
      clock.every(1000 / rate, show, running.signal);
    },
    requestAgain() {},
    close: stop,
  };
  const producer = new Producer(id, { kind: 'video', clockRate: 90_000, ssrc: 0 }, source);
  return producer;
}

/** Somebody who is heard without a browser: speaks now and then, and lets others finish. */
export function speakingProducer(id: string): Producer {
  const life = new AbortController();
  const producer = new Producer(
    id,
    { kind: 'audio', clockRate: 48_000, ssrc: 0, levelExtension: LEVEL_EXTENSION },
    { requestKeyFrame() {}, requestAgain() {}, close: () => life.abort() },
  );
  converse(producer, life.signal);
  return producer;
}

let speaking = 0;

async function converse(producer: Producer, abortSignal: AbortSignal) {
  const { rate, frames } = aVoice();
  const extensions = [{ id: LEVEL_EXTENSION, payload: Buffer.of(SPEAKING_LEVEL) }];
  const started = clock.elapsed();
  let sequenceNumber = 0;
  do {
    if (speaking >= MOST_SPEAKING) continue;
    speaking++;
    for (const frame of frames) {
      const timestamp = Math.round((clock.elapsed() - started) * 48);
      producer.receive(
        new RtpHeader({ sequenceNumber: sequenceNumber++ & 0xffff, timestamp, extensions }),
        frame,
      );
      if (!(await clock.sleep(1000 / rate, abortSignal))) break;
    }
    speaking--;
  } while (await clock.sleep(Math.random() * LONGEST_SILENCE, abortSignal));
}

/** Splits a frame; each packet begins with its place in the frame and the picture's number. */
function vp9Packets(frame: Buffer, picture: number, key: boolean): Buffer[] {
  const packets: Buffer[] = [];
  for (let at = 0; at < frame.length; at += PACKET_SIZE) {
    const starts = at === 0 ? 0x08 : 0;
    const ends = at + PACKET_SIZE >= frame.length ? 0x04 : 0;
    const flags = 0x80 | (key ? 0 : 0x40) | starts | ends;
    const number = Buffer.of(flags, 0x80 | ((picture >> 8) & 0x7f), picture & 0xff);
    packets.push(Buffer.concat([number, frame.subarray(at, at + PACKET_SIZE)]));
  }
  return packets;
}
