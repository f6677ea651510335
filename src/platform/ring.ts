import { clock } from '../core/clock';

interface Note {
  /** In hertz. */
  frequency: number;
  /** In seconds. */
  start: number;
}

/** Three rising notes, twice. */
const RINGTONE = [660, 880, 1100, 660, 880, 1100].map((frequency, index) => ({
  frequency,
  start: 0.18 * (index % 3) + Math.floor(index / 3),
}));
/** Two rising notes. */
const CHIME = [
  { frequency: 660, start: 0 },
  { frequency: 880, start: 0.18 },
];
const NOTE_SECONDS = 0.3;
const SOUND_MS = 3000;

/** Plays notes once. If the browser blocks audio before the first touch, nothing is audible. */
function play(notes: readonly Note[], context = new AudioContext()) {
  for (const { frequency, start } of notes) {
    const time = context.currentTime + start;
    const oscillator = new OscillatorNode(context, { frequency });
    const volume = new GainNode(context, { gain: 0 });
    volume.gain.setValueAtTime(0.3, time);
    volume.gain.exponentialRampToValueAtTime(0.001, time + NOTE_SECONDS);
    oscillator.connect(volume).connect(context.destination);
    oscillator.start(time);
    oscillator.stop(time + NOTE_SECONDS);
  }
  return context;
}

function playOnce(notes: readonly Note[]): () => void {
  const context = play(notes);
  // An open context would keep the audio device in use.
  const stop = () => void (context.state === 'closed' || context.close());
  clock.after(SOUND_MS, stop);
  return stop;
}

/** Plays the ringtone once. Returns a function that stops it. */
export const playRings = () => playOnce(RINGTONE);
/** Plays a short sound for a notice that the user shouldn't miss. */
export const playChime = () => void playOnce(CHIME);

/** The keys of a phone. The tone of a key (DTMF) has two frequencies: that of its row and that of its column. */
const KEYS = ['123', '456', '789', '*0#'];
const ROW_FREQUENCIES = [697, 770, 852, 941];
const COLUMN_FREQUENCIES = [1209, 1336, 1477];
let keyContext: AudioContext | undefined;

/** Plays the tone of a phone's key. */
export function playKeyTone(key: string) {
  const row = KEYS.findIndex((keys) => keys.includes(key));
  const column = KEYS[row]?.indexOf(key) ?? -1;
  const notes = [ROW_FREQUENCIES[row], COLUMN_FREQUENCIES[column]].flatMap((frequency) =>
    frequency ? { frequency, start: 0 } : [],
  );
  keyContext = play(notes, keyContext);
}
