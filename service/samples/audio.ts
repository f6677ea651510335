import { Mp3Encoder } from '@breezystack/lamejs';

const rate = 22_050;
/** Half a second each. */
const melody = [262, 294, 330, 392, 440, 392, 330, 294];
const length = melody.length / 2;

/** An MP3 file with a small melody, again and again. */
export function makeAudio(seconds: number): Uint8Array {
  const samples = Int16Array.from({ length: rate * length }, (_, index) => {
    const beat = (index / rate) * 2;
    const fading = 1 - (beat % 1);
    return 9000 * fading * Math.sin((index / rate) * 2 * Math.PI * melody[Math.floor(beat)]!);
  });
  const encoder = new Mp3Encoder(1, rate, 48);
  const once = [encoder.encodeBuffer(samples), encoder.flush()].map((part) => Uint8Array.from(part));
  return Buffer.concat(
    Array(Math.ceil(seconds / length))
      .fill(once)
      .flat(),
  );
}
