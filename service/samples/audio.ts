import { Mp3Encoder } from '@breezystack/lamejs';

const rate = 22_050;
/** Half a second each. */
const melody = [262, 294, 330, 392, 440, 392, 330, 294];

/** An MP3 file with a small melody. */
export function makeAudio(seconds: number): Uint8Array {
  const samples = Int16Array.from({ length: rate * seconds }, (_, index) => {
    const beat = (index / rate) * 2;
    const fading = 1 - (beat % 1);
    const tone = melody[Math.floor(beat) % melody.length]!;
    return 9000 * fading * Math.sin((index / rate) * 2 * Math.PI * tone);
  });
  const encoder = new Mp3Encoder(1, rate, 48);
  return Buffer.concat(
    [encoder.encodeBuffer(samples), encoder.flush()].map((part) =>
      Buffer.from(part.buffer, part.byteOffset, part.byteLength),
    ),
  );
}
