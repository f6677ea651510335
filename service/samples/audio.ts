import { Mp3Encoder } from '@breezystack/lamejs';

const rate = 22_050;
/** The frequencies of the notes in Hz. Each lasts half a second. */
const melody = [262, 294, 330, 392, 440, 392, 330, 294];
const length = melody.length / 2;

const samples = Int16Array.from({ length: rate * length }, (_, index) => {
  const beat = (index / rate) * 2;
  const fading = 1 - (beat % 1);
  return 9000 * fading * Math.sin((index / rate) * 2 * Math.PI * melody[Math.floor(beat)]!);
});

const repeat = (seconds: number, ...parts: Uint8Array[]) =>
  Buffer.concat(Array.from({ length: Math.ceil(seconds / length) }, () => parts).flat());

/** Creates an MP3 file with a repeated melody. */
export function makeMp3(seconds: number): Uint8Array {
  const encoder = new Mp3Encoder(1, rate, 48);
  return repeat(
    seconds,
    ...[encoder.encodeBuffer(samples), encoder.flush()].map((part) => Uint8Array.from(part)),
  );
}

/** Creates a WAV file with the same melody. */
export function makeWav(seconds: number): Uint8Array {
  const sound = repeat(seconds, new Uint8Array(samples.buffer));
  const head = Buffer.alloc(44);
  head.write('RIFF....WAVEfmt ');
  head.writeUInt32LE(36 + sound.length, 4);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // uncompressed
  head.writeUInt16LE(1, 22); // one channel
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(rate * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(sound.length, 40);
  return Buffer.concat([head, sound]);
}
