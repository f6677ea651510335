import { clock } from '../core/clock';

/** In hertz, and in seconds from the beginning. */
interface Note {
  frequency: number;
  start: number;
}

/** Three rising notes, twice. */
const RINGS = [660, 880, 1100, 660, 880, 1100].map((frequency, at) => ({
  frequency,
  start: 0.18 * (at % 3) + Math.floor(at / 3),
}));
const LENGTH = 0.3;
/** Milliseconds after which all has been heard. */
const RUNG = 3000;

/** Plays notes once. Where the device allows no sound yet, nothing is heard. */
function play(notes: readonly Note[], length: number, sound = new AudioContext()) {
  for (const { frequency, start } of notes) {
    const from = sound.currentTime + start;
    const tone = new OscillatorNode(sound, { frequency });
    const loudness = new GainNode(sound, { gain: 0 });
    loudness.gain.setValueAtTime(0.3, from);
    loudness.gain.exponentialRampToValueAtTime(0.001, from + length);
    tone.connect(loudness).connect(sound.destination);
    tone.start(from);
    tone.stop(from + length);
  }
  return sound;
}

/** Rings once. Answers how to stop it. The device would go on playing silence, so it is let go. */
export function playRings(): () => void {
  const sound = play(RINGS, LENGTH);
  const stop = () => void (sound.state === 'closed' || sound.close());
  clock.after(RUNG, stop);
  return stop;
}

const KEYS = ['123', '456', '789', '*0#'];
const ROWS = [697, 770, 852, 941];
const COLUMNS = [1209, 1336, 1477];
let keys: AudioContext | undefined;

/** What a telephone lets hear when a key is pressed. */
export function playKeyTone(key: string) {
  const row = KEYS.findIndex((line) => line.includes(key));
  const column = KEYS[row]?.indexOf(key) ?? -1;
  const notes = [ROWS[row], COLUMNS[column]].flatMap((frequency) =>
    frequency ? { frequency, start: 0 } : [],
  );
  keys = play(notes, LENGTH, keys);
}
