import { signal } from '@preact/signals';
import { clock } from '../../core/clock';
import { atEnd } from '../../core/lifetime';
import { logger } from '../../core/log';

const log = logger('Sound');

/** The browser plays nothing before the person has touched the page; the sound starts with the next tap or key. */
export const soundBlocked = signal(false);

const tracks = new Set<MediaStreamTrack>();
let player: HTMLAudioElement | undefined;
let sink = '';
let isDue = false;

/** Plays what another member says until `life` ends: sound that nobody plays is not heard. */
export function playSound(track: MediaStreamTrack, life: AbortSignal) {
  tracks.add(track);
  if (!isDue) clock.after(0, playAll);
  isDue = true;
  atEnd(life, () => {
    tracks.delete(track);
    if (player && tracks.size === 0) player.srcObject = null;
  });
}

/**
 * One player for all voices, since a phone allows only some dozens. It ignores tracks that are added later,
 * so a new one starts with all of them, and only then the last one ends: nobody is interrupted.
 */
async function playAll() {
  isDue = false;
  const last = player;
  const next = new Audio();
  player = next;
  next.srcObject = new MediaStream([...tracks]);
  if (sink) void setSink(next);
  try {
    await next.play();
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError') waitForTouch();
  }
  if (last) last.srcObject = null;
}

function waitForTouch() {
  if (soundBlocked.value) return;
  soundBlocked.value = true;
  const touched = new AbortController();
  const start = () => {
    touched.abort();
    soundBlocked.value = false;
    void playAll();
  };
  for (const event of ['pointerup', 'keydown']) {
    window.addEventListener(event, start, { capture: true, signal: touched.signal });
  }
}

/** Sends all sound to another output, named by the browser's id. */
export async function playThrough(deviceId: string) {
  sink = deviceId;
  if (player) await setSink(player);
}

async function setSink(element: HTMLAudioElement) {
  const able = element as HTMLAudioElement & { setSinkId?: (id: string) => Promise<void> };
  await able.setSinkId?.(sink).catch((error) => log.warning(`output: ${error}`));
}
