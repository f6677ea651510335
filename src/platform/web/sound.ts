import { signal } from '@preact/signals';
import { onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';

const log = logger('Sound');

/** The browser plays no sound before the person has touched the page. */
export const soundBlocked = signal(false);

/** A phone's browser allows some 40 players in all, and the views of the cameras need theirs: each one plays many tracks. */
const MOST_PLAYERS = 8;
const players = new Map<HTMLAudioElement, Set<MediaStreamTrack>>();
const waiting = new Set<MediaStreamTrack>();
let sink = '';

/** Plays what another member says until `abortSignal` ends. It has no view: sound that nobody plays is not heard. */
export function playSound(track: MediaStreamTrack, abortSignal: AbortSignal) {
  if (!waiting.size) clock.after(20, playWaiting);
  waiting.add(track);
  onAbort(abortSignal, () => {
    waiting.delete(track);
    for (const [player, tracks] of players) if (tracks.delete(track) && !tracks.size) release(player);
  });
}

/** A new player for what came together. One that plays is left alone, since a change would interrupt it. */
function playWaiting() {
  const tracks = new Set(waiting);
  waiting.clear();
  if (!tracks.size) return;
  const replaced = players.size < MOST_PLAYERS ? [] : [...players];
  for (const [, playing] of replaced) for (const track of playing) tracks.add(track);
  const player = new Audio();
  player.srcObject = new MediaStream([...tracks]);
  if (sink) void setSink(player);
  void play(player);
  for (const [old] of replaced) release(old);
  players.set(player, tracks);
}

function release(player: HTMLAudioElement) {
  players.delete(player);
  player.srcObject = null;
}

/** Sends all sound to another output, named by the browser's id. */
export async function playThrough(deviceId: string) {
  sink = deviceId;
  await Promise.all([...players.keys()].map(setSink));
}

async function setSink(player: HTMLAudioElement) {
  const able = player as HTMLAudioElement & { setSinkId?: (id: string) => Promise<void> };
  await able.setSinkId?.(sink).catch((error) => log.warning(`output: ${error}`));
}

async function play(player: HTMLAudioElement) {
  try {
    await player.play();
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError') waitForTouch();
  }
}

function waitForTouch() {
  if (soundBlocked.value) return;
  soundBlocked.value = true;
  const touched = new AbortController();
  const start = () => {
    touched.abort();
    soundBlocked.value = false;
    for (const player of players.keys()) void play(player);
  };
  for (const event of ['pointerup', 'keydown']) {
    window.addEventListener(event, start, { capture: true, signal: touched.signal });
  }
}
