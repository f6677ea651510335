import { signal } from '@preact/signals';
import { atEnd } from '../../core/lifetime';
import { logger } from '../../core/log';

const log = logger('Sound');

/** The browser plays no sound before the person has touched the page. */
export const soundBlocked = signal(false);

const players = new Set<HTMLAudioElement>();
let sink = '';

/** Plays what another member says until `life` ends. It has no view: sound that nobody plays is not heard. */
export function playSound(track: MediaStreamTrack, life: AbortSignal) {
  const player = new Audio();
  player.srcObject = new MediaStream([track]);
  players.add(player);
  atEnd(life, () => {
    players.delete(player);
    player.srcObject = null;
  });
  if (sink) void setSink(player);
  void play(player);
}

/** Sends all sound to another output, named by the browser's id. */
export async function playThrough(deviceId: string) {
  sink = deviceId;
  await Promise.all([...players].map(setSink));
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
    for (const player of players) void play(player);
  };
  for (const event of ['pointerup', 'keydown']) {
    window.addEventListener(event, start, { capture: true, signal: touched.signal });
  }
}
