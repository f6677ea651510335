import { signal } from '@preact/signals';
import { onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';

const log = logger('Sound');

/** True while the browser blocks audio because the user has not touched the page yet. */
export const isAudioBlocked = signal(false);

/**
 * The maximum number of audio elements. Browsers on phones allow about 40 media elements, and each visible camera needs
 * one. So an audio element plays several tracks.
 */
const MAX_PLAYERS = 8;
const players = new Map<HTMLAudioElement, Set<MediaStreamTrack>>();
const newTracks = new Set<MediaStreamTrack>();
let sink = '';

/** Plays a member's audio until `abortSignal` is aborted. */
export function playAudio(track: MediaStreamTrack, abortSignal: AbortSignal) {
  if (!newTracks.size) clock.after(20, playNewTracks);
  newTracks.add(track);
  onAbort(abortSignal, () => {
    newTracks.delete(track);
    for (const [player, tracks] of players) if (tracks.delete(track) && !tracks.size) removePlayer(player);
  });
}

/**
 * Creates an element for the tracks that have arrived together. Existing elements aren't changed, because that would
 * interrupt their audio, unless there are too many: then the new element replaces all of them.
 */
function playNewTracks() {
  const tracks = new Set(newTracks);
  newTracks.clear();
  if (!tracks.size) return;
  const replaced = players.size < MAX_PLAYERS ? [] : [...players];
  for (const [, playing] of replaced) for (const track of playing) tracks.add(track);
  const player = new Audio();
  player.srcObject = new MediaStream([...tracks]);
  if (sink) void setSink(player);
  void play(player);
  for (const [old] of replaced) removePlayer(old);
  players.set(player, tracks);
}

function removePlayer(player: HTMLAudioElement) {
  players.delete(player);
  player.srcObject = null;
}

/** Sets the output for all audio. `deviceId` is the browser's id. */
export async function setAudioOutput(deviceId: string) {
  sink = deviceId;
  await Promise.all([...players.keys()].map(setSink));
}

async function setSink(player: HTMLAudioElement) {
  const withSink = player as HTMLAudioElement & { setSinkId?: (id: string) => Promise<void> };
  await withSink.setSinkId?.(sink).catch((error) => log.warning(`the audio output can't be set: ${error}`));
}

async function play(player: HTMLAudioElement) {
  try {
    await player.play();
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError') waitForTouch();
  }
}

function waitForTouch() {
  if (isAudioBlocked.value) return;
  isAudioBlocked.value = true;
  const abortController = new AbortController();
  const start = () => {
    abortController.abort();
    isAudioBlocked.value = false;
    for (const player of players.keys()) void play(player);
  };
  for (const event of ['pointerup', 'keydown']) {
    window.addEventListener(event, start, { capture: true, signal: abortController.signal });
  }
}
