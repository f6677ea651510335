/** Three rising notes, twice: hertz and seconds from the beginning. */
const NOTES = [
  [660, 0],
  [880, 0.18],
  [1100, 0.36],
  [660, 1],
  [880, 1.18],
  [1100, 1.36],
] as const;
const LENGTH = 0.3;

/** Rings once. Answers how to stop it. Where the device allows no sound yet, nothing is heard. */
export function playRings(): () => void {
  const sound = new AudioContext();
  for (const [frequency, start] of NOTES) {
    const tone = new OscillatorNode(sound, { frequency });
    const loudness = new GainNode(sound, { gain: 0 });
    loudness.gain.setValueAtTime(0.3, start);
    loudness.gain.exponentialRampToValueAtTime(0.001, start + LENGTH);
    tone.connect(loudness).connect(sound.destination);
    tone.start(start);
    tone.stop(start + LENGTH);
  }
  return () => void sound.close();
}
