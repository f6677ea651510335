import { RtpHeader } from 'werift';
import { clock } from '../../../src/core/clock';
import { Producer, type Source } from './Producer';
import { nextVideo, voice } from './recordings';

const PACKET_SIZE = 1100;
const SPEAKING_LEVEL = 25;
const LEVEL_EXTENSION = 1;
const MAX_SILENCE_MS = 20_000;
const MAX_SPEAKERS = 2;

/** A producer that sends a recorded video while it has consumers. */
export function recordedVideo(id: string): Producer {
  const { rate, frames } = nextVideo();
  let running: AbortController | undefined;
  let frame = 0;
  let sentFrames = 0;
  let sequenceNumber = 0;
  const stop = () => {
    running?.abort();
    running = undefined;
  };
  const sendFrame = () => {
    if (producer.consumers.size === 0) return stop();
    const timestamp = (sentFrames * 90_000) / rate;
    for (const payload of vp9Packets(frames[frame]!, sentFrames, frame === 0)) {
      const marker = (payload[0]! & 0x04) !== 0;
      producer.receive(
        new RtpHeader({ sequenceNumber: sequenceNumber++ & 0xffff, timestamp, marker }),
        payload,
      );
    }
    sentFrames++;
    frame = (frame + 1) % frames.length;
  };
  const source: Source = {
    requestKeyFrame() {
      frame = 0;
      if (running) return;
      running = new AbortController();
      clock.every(1000 / rate, sendFrame, running.signal);
    },
    retransmit() {},
    close: stop,
  };
  const producer = new Producer(id, { kind: 'video', clockRate: 90_000, ssrc: 0 }, source);
  return producer;
}

/** A producer that sends a recorded voice from time to time. At most two of them speak at once. */
export function recordedAudio(id: string): Producer {
  const abortController = new AbortController();
  const producer = new Producer(
    id,
    { kind: 'audio', clockRate: 48_000, ssrc: 0, levelExtension: LEVEL_EXTENSION },
    { requestKeyFrame() {}, retransmit() {}, close: () => abortController.abort() },
  );
  speakOccasionally(producer, abortController.signal);
  return producer;
}

let speakers = 0;

async function speakOccasionally(producer: Producer, abortSignal: AbortSignal) {
  const { rate, frames } = voice();
  const extensions = [{ id: LEVEL_EXTENSION, payload: Buffer.of(SPEAKING_LEVEL) }];
  const started = clock.elapsed();
  let sequenceNumber = 0;
  do {
    if (speakers >= MAX_SPEAKERS) continue;
    speakers++;
    for (const frame of frames) {
      const timestamp = Math.round((clock.elapsed() - started) * 48);
      producer.receive(
        new RtpHeader({ sequenceNumber: sequenceNumber++ & 0xffff, timestamp, extensions }),
        frame,
      );
      if (!(await clock.sleep(1000 / rate, abortSignal))) break;
    }
    speakers--;
  } while (await clock.sleep(Math.random() * MAX_SILENCE_MS, abortSignal));
}

/** Splits a frame into packets, each with a VP9 payload descriptor. */
function vp9Packets(frame: Buffer, pictureId: number, isKeyFrame: boolean): Buffer[] {
  const packets: Buffer[] = [];
  for (let at = 0; at < frame.length; at += PACKET_SIZE) {
    const starts = at === 0 ? 0x08 : 0;
    const ends = at + PACKET_SIZE >= frame.length ? 0x04 : 0;
    const flags = 0x80 | (isKeyFrame ? 0 : 0x40) | starts | ends;
    const number = Buffer.of(flags, 0x80 | ((pictureId >> 8) & 0x7f), pictureId & 0xff);
    packets.push(Buffer.concat([number, frame.subarray(at, at + PACKET_SIZE)]));
  }
  return packets;
}
