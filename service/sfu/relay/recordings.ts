import { readdirSync, readFileSync } from 'node:fs';

const folder = new URL('./recordings/', import.meta.url);

export interface Recording {
  /** Frames a second. */
  rate: number;
  frames: Buffer[];
}

/** Reads the encoded frames of an IVF file: a header of 32 bytes, then 12 before each frame. */
function read(name: string): Recording {
  const file = readFileSync(new URL(name, folder));
  const frames: Buffer[] = [];
  for (let at = 32; at < file.length; ) {
    const length = file.readUInt32LE(at);
    frames.push(file.subarray(at + 12, at + 12 + length));
    at += 12 + length;
  }
  return { rate: file.readUInt32LE(16), frames };
}

let people: Recording[] | undefined;
let voice: Recording | undefined;
let shown = 0;

/** Another of the recorded people each time. */
export function nextPerson(): Recording {
  people ??= readdirSync(folder)
    .filter((name) => name.startsWith('person'))
    .map(read);
  return people[shown++ % people.length]!;
}

export const aVoice = () => (voice ??= read('voice.ivf'));
