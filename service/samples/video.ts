/*
 * Makes a small MP4 video without a video encoder, by writing the H.264 bits directly. Blocks hold
 * raw colour samples, so there is no compression to compute. The first frame contains every block;
 * each later one replaces a single block and takes the rest from the frame before, so the order of
 * frames matters. The library only packs the finished frames into a file.
 */
import { BufferTarget, EncodedPacket, EncodedVideoPacketSource, Mp4OutputFormat, Output } from 'mediabunny';

/** The size of the image in blocks of 16 by 16 pixels. Each block has one colour. */
const columns = 20;
const rows = 12;
const framesPerSecond = 5;

type Colour = [luma: number, blue: number, red: number];

/** Writes the bits of an H.264 stream. */
class Bits {
  /**
   * Holds complete bytes only. Up to seven further bits wait in `#pendingBits`, the highest first.
   */
  #bytes: number[] = [];
  #pendingBits = 0;
  #pendingBitCount = 0;

  writeBits(count: number, value: number) {
    for (let bit = count - 1; bit >= 0; bit--) {
      this.#pendingBits = (this.#pendingBits << 1) | ((value >> bit) & 1);
      if (++this.#pendingBitCount < 8) continue;
      this.#bytes.push(this.#pendingBits);
      this.#pendingBits = this.#pendingBitCount = 0;
    }
    return this;
  }

  /** Writes numbers in Exponential-Golomb coding. */
  numbers(...values: number[]) {
    for (const value of values) {
      // The value 3 becomes 4, which is 100 in binary, and is written as 00100: two zeros, then
      // the three bits. The value 0 is just the bit 1.
      const length = 32 - Math.clz32(value + 1);
      this.writeBits(length - 1, 0).writeBits(length, value + 1);
    }
    return this;
  }

  align() {
    while (this.#pendingBitCount) this.writeBits(1, 0);
    return this;
  }

  /** Returns the bits as one NAL unit, with emulation prevention bytes. */
  unit(type: number) {
    const bytes = [type];
    let zeros = 0;
    // Adds the closing 1 bit and padding to the writer itself, so call `unit` only once, at the
    // end.
    for (const byte of this.writeBits(1, 1).align().#bytes) {
      // Decoders would take the bytes 0 0 1 for the start of a unit. They become 0 0 3 1, and the
      // decoder drops the 3.
      if (zeros >= 2 && byte <= 3) {
        bytes.push(3);
        zeros = 0;
      }
      bytes.push(byte);
      zeros = byte ? 0 : zeros + 1;
    }
    return Uint8Array.from(bytes);
  }
}

/**
 * Raw blocks have the type 25 in a key frame but 30 in a changed frame, whose own block types come
 * first. Their samples must start at a full byte.
 */
function writeBlock(bits: Bits, type: number, [luma, blue, red]: Colour) {
  bits.numbers(type).align();
  for (const [points, value] of [
    [256, luma],
    [64, blue],
    [64, red],
  ] as const) {
    for (let point = 0; point < points; point++) bits.writeBits(8, value);
  }
}

/**
 * The first three bytes must match the codec string and the description in `makeVideo`. Frame
 * numbers get four bits here, hence `frame % 16` below.
 */
const sequenceParameterSet = new Bits()
  .writeBits(24, 0x42_c0_14)
  .numbers(0, 0, 2, 1)
  .writeBits(1, 0)
  .numbers(columns - 1, rows - 1)
  .writeBits(4, 0b1100)
  .unit(0x67);
const pictureParameterSet = new Bits()
  .numbers(0, 0)
  .writeBits(2, 0)
  .numbers(0, 0, 0)
  .writeBits(3, 0)
  .numbers(0, 0, 0)
  .writeBits(3, 0b100)
  .unit(0x68);

/** Encodes a key frame that shows an evening sky. */
function wholeFrame() {
  const bits = new Bits().numbers(0, 7, 0).writeBits(4, 0).numbers(0).writeBits(2, 0).numbers(0, 1);
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++)
      writeBlock(bits, 25, [50 + row * 9, 150 - row * 4, 120 + row * 3]);
  }
  return bits.unit(0x65);
}

/** Encodes the difference to the previous frame, which is a growing progress bar. */
function changedFrame(frame: number, frames: number) {
  // Counts the blocks to skip before the changed one. Frame 30 of 50 skips 200 + 12 = 212, which
  // leaves 27 to skip after it.
  const changed = (rows - 2) * columns + Math.floor((frame * columns) / frames);
  const bits = new Bits()
    .numbers(0, 5, 0)
    .writeBits(4, frame % 16)
    .writeBits(3, 0)
    .numbers(0, 1, changed);
  writeBlock(bits, 30, [210, 90, 150]);
  return bits.numbers(columns * rows - changed - 1).unit(0x41);
}

/**
 * MP4 puts the length before each unit, here in four bytes: 1000 becomes 0 0 3 232. The byte 0xff
 * in the description announces this size.
 */
const withLength = (unit: Uint8Array) =>
  Uint8Array.from([0, ...[16, 8, 0].map((shift) => (unit.length >> shift) & 255), ...unit]);

/** Creates an MP4 file that every browser can play. */
export async function makeVideo(seconds: number): Promise<Uint8Array> {
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target });
  const source = new EncodedVideoPacketSource('avc');
  output.addVideoTrack(source, { frameRate: framesPerSecond });
  await output.start();
  const description = Uint8Array.from([
    ...[1, 0x42, 0xc0, 0x14, 0xff, 0xe1, 0, sequenceParameterSet.length, ...sequenceParameterSet],
    ...[1, 0, pictureParameterSet.length, ...pictureParameterSet],
  ]);
  const decoderConfig = {
    codec: 'avc1.42c014',
    codedWidth: columns * 16,
    codedHeight: rows * 16,
    description,
  };
  const frames = seconds * framesPerSecond;
  for (let frame = 0; frame < frames; frame++) {
    const data = withLength(frame ? changedFrame(frame, frames) : wholeFrame());
    const packet = new EncodedPacket(
      data,
      frame ? 'delta' : 'key',
      frame / framesPerSecond,
      1 / framesPerSecond,
    );
    await source.add(packet, { decoderConfig });
  }
  // The buffer is only set once this has finished.
  await output.finalize();
  return new Uint8Array(target.buffer!);
}
