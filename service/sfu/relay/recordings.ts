import { readdirSync, readFileSync } from 'node:fs';

const folder = new URL('./recordings/', import.meta.url);

export interface Recording {
  /** Frames per second. */
  rate: number;
  frames: Buffer[];
}

/** Reads the encoded frames of an IVF file. Its header has 32 bytes, and that of each frame 12. */
function readIvf(name: string): Recording {
  const file = readFileSync(new URL(name, folder));
  const frames: Buffer[] = [];
  for (let at = 32; at < file.length; ) {
    const length = file.readUInt32LE(at);
    frames.push(file.subarray(at + 12, at + 12 + length));
    at += 12 + length;
  }
  return { rate: file.readUInt32LE(16), frames };
}

let videos: Recording[] | undefined;
let voiceRecording: Recording | undefined;
let usedVideos = 0;

/** Returns the recorded videos in turn. */
export function nextVideo(): Recording {
  videos ??= readdirSync(folder)
    .filter((name) => name.startsWith('person'))
    .map(readIvf);
  return videos[usedVideos++ % videos.length]!;
}

export const voice = () => (voiceRecording ??= readIvf('voice.ivf'));
