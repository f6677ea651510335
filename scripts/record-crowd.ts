import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { launch } from '../tests/support/browser';

/**
 * Creates the video and audio of the simulated members (`/dev/crowd`). A browser draws and encodes them, and they are stored
 * as IVF files next to the media relay. After a change, run `npx tsx scripts/record-crowd.ts`.
 */
const recordings = fileURLToPath(new URL('../service/sfu/relay/recordings/', import.meta.url));
const looks = [
  { wall: '#dfe9f3', hair: '#3b2a20', skin: '#f0c8a0', shirt: '#3a6ea5' },
  { wall: '#f3e6d8', hair: '#14110f', skin: '#e8b88a', shirt: '#b5523b' },
  { wall: '#e2efe0', hair: '#5a4632', skin: '#f4d3b0', shirt: '#4b7f52' },
  { wall: '#ece4f2', hair: '#2a2a33', skin: '#dfae86', shirt: '#7a5ea8' },
];

type Frame = { at: number; data: number[] };

const browser = await launch();
const page = await browser.newPage();
await page.route('http://localhost/', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
await page.addInitScript('globalThis.__name = (named) => named'); // tsx adds calls of this function
await page.goto('http://localhost/');
for (const [index, look] of looks.entries()) {
  writeFileSync(`${recordings}person-${index}.ivf`, ivf('VP90', 15, await page.evaluate(drawPerson, look)));
}
writeFileSync(`${recordings}voice.ivf`, ivf('OPUS', 50, await page.evaluate(createVoice)));
await browser.close();

/** Draws a person who moves and blinks. After these four seconds the video can start again without a jump. */
async function drawPerson(look: (typeof looks)[0]): Promise<Frame[]> {
  const [width, height, rate, length] = [640, 360, 15, 60];
  const frames: Frame[] = [];
  const encoder = new VideoEncoder({
    output(chunk) {
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      frames.push({ at: frames.length, data: [...data] });
    },
    error: console.error,
  });
  encoder.configure({ codec: 'vp09.00.10.08', width, height, bitrate: 120_000, framerate: rate });
  const canvas = new OffscreenCanvas(width, height);
  const c = canvas.getContext('2d')!;
  const drawOval = (color: string, x: number, y: number, rx: number, ry: number) => {
    c.fillStyle = color;
    c.beginPath();
    c.ellipse(x, y, rx, ry, 0, 0, 2 * Math.PI);
    c.fill();
  };
  for (let frame = 0; frame < length; frame++) {
    const angle = (2 * Math.PI * frame) / length;
    const x = width / 2 + 18 * Math.sin(angle);
    const y = 170 + 5 * Math.sin(2 * angle);
    c.fillStyle = look.wall;
    c.fillRect(0, 0, width, height);
    drawOval(look.shirt, width / 2 + 8 * Math.sin(angle), 380, 150, 110);
    drawOval(look.skin, x, y + 75, 26, 50);
    drawOval(look.hair, x, y - 14, 72, 82);
    drawOval(look.skin, x, y + 8, 58, 70);
    for (const side of [-1, 1])
      drawOval('#222', x + side * 22 + 4 * Math.sin(angle), y, 5, frame % 30 < 2 ? 1 : 6);
    drawOval('#a0453a', x + 3 * Math.sin(angle), y + 40, 14, 3 + 2 * Math.sin(6 * angle));
    const picture = new VideoFrame(canvas, { timestamp: (frame * 1_000_000) / rate });
    encoder.encode(picture, { keyFrame: frame === 0 });
    picture.close();
  }
  await encoder.flush();
  return frames;
}

/** Creates three seconds of a voice without words. */
async function createVoice(): Promise<Frame[]> {
  const rate = 48_000;
  const frames: Frame[] = [];
  const encoder = new AudioEncoder({
    output(chunk) {
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      frames.push({ at: frames.length, data: [...data] });
    },
    error: console.error,
  });
  encoder.configure({ codec: 'opus', sampleRate: rate, numberOfChannels: 1, bitrate: 16_000 });
  const samples = Float32Array.from({ length: 3 * rate }, (_, index) => {
    const time = index / rate;
    const syllable = Math.max(0, Math.sin(2 * Math.PI * 3 * time)) ** 0.5;
    const pitch = 2 * Math.PI * (125 + 10 * Math.sin((2 * Math.PI * time) / 3)) * time;
    const voice = [1, 0.6, 0.5, 0.25, 0.3, 0.1].reduce(
      (sum, part, n) => sum + part * Math.sin(pitch * (n + 1)),
      0,
    );
    return 0.04 * syllable * voice;
  });
  encoder.encode(
    new AudioData({
      format: 'f32',
      sampleRate: rate,
      numberOfFrames: samples.length,
      numberOfChannels: 1,
      timestamp: 0,
      data: samples,
    }),
  );
  await encoder.flush();
  return frames;
}

/** Writes encoded frames into an IVF file: a header, then each frame with its length and time. */
function ivf(codec: string, rate: number, frames: Frame[]): Buffer {
  const header = Buffer.alloc(32);
  header.write('DKIF');
  header.writeUInt16LE(32, 6);
  header.write(codec, 8);
  header.writeUInt16LE(640, 12);
  header.writeUInt16LE(360, 14);
  header.writeUInt32LE(rate, 16);
  header.writeUInt32LE(1, 20);
  header.writeUInt32LE(frames.length, 24);
  const parts = frames.flatMap(({ at, data }) => {
    const head = Buffer.alloc(12);
    head.writeUInt32LE(data.length, 0);
    head.writeUInt32LE(at, 4);
    return [head, Buffer.from(data)];
  });
  return Buffer.concat([header, ...parts]);
}
