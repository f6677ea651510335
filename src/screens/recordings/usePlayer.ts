import { useSignal, useSignalEffect } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { onAbort } from '../../core/abortSignals';
import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { recordingUrl } from '../../platform/protectedFiles';

const EVENTS = [
  'loadstart',
  'loadedmetadata',
  'progress',
  'suspend',
  'canplay',
  'waiting',
  'play',
  'playing',
  'pause',
  'timeupdate',
  'ended',
  'error',
];

/** Reads the state of a media element. Times are in seconds. The duration is 0 until it is known. */
function readState(media: HTMLMediaElement) {
  const { duration, currentTime: position, buffered, paused, ended, error } = media;
  const ranges = Array.from(
    { length: buffered.length },
    (_, index) => [buffered.start(index), buffered.end(index)] as const,
  );
  return {
    position,
    duration: Number.isFinite(duration) ? duration : 0,
    loaded: ranges.find(([start, end]) => start <= position && position <= end)?.[1] ?? 0,
    isReady: media.readyState >= media.HAVE_METADATA,
    isWaiting: media.networkState === media.NETWORK_LOADING && media.readyState < media.HAVE_FUTURE_DATA,
    isPlaying: !paused && !ended,
    hasEnded: ended,
    hasFailed: error !== null,
  };
}
type PlayerState = ReturnType<typeof readState>;

const INITIAL_STATE: PlayerState = {
  position: 0,
  duration: 0,
  loaded: 0,
  isReady: false,
  isWaiting: true,
  isPlaying: false,
  hasEnded: false,
  hasFailed: false,
};

/**
 * A download without new data for this time is started again, because browsers wait for a dead connection without a limit.
 * The time doubles each time, in case the server is only slow.
 */
const STALL_TIMEOUT_MS = 10_000;

/** The recording that was started last. */
let current: HTMLMediaElement | undefined;

function pauseOthers(media: HTMLMediaElement) {
  if (current !== media) current?.pause();
  current = media;
}

/** Pauses a recording when another page covers it, for example a meeting. A video also pauses in the background. */
function pauseWhenHidden(media: HTMLMediaElement, abortSignal: AbortSignal) {
  const page = navigation.current.value;
  onAbort(
    abortSignal,
    navigation.current.subscribe((name) => name === page || media.pause()),
  );
  const pauseVideo = () => document.hidden && media instanceof HTMLVideoElement && media.pause();
  document.addEventListener('visibilitychange', pauseVideo, { signal: abortSignal });
}

/** Plays a recording in the media element that gets the `ref`. */
export function usePlayer<Media extends HTMLMediaElement>(path: string) {
  const ref = useRef<Media>(null);
  const state = useSignal(INITIAL_STATE);
  // Sets the cookie again when the sign-in is renewed, because the browser loads a long recording piece by piece.
  useSignalEffect(() => void recordingUrl(path));
  /** Loads the recording. After a failure, it continues at the same position. */
  const load = () => {
    const media = ref.current as Media;
    const { currentTime, paused } = media;
    media.src = recordingUrl(path) ?? '';
    media.currentTime = currentTime;
    if (!paused) void media.play().catch(() => {});
  };
  useEffect(() => {
    const media = ref.current as Media;
    const abortController = new AbortController();
    let stallTimeout = STALL_TIMEOUT_MS;
    let stopTimer = () => {};
    const loadAgain = () => {
      stallTimeout *= 2;
      load();
    };
    const updateState = () => {
      state.value = readState(media);
      stopTimer();
      if (state.value.isWaiting) stopTimer = clock.after(stallTimeout, loadAgain, abortController.signal);
    };
    for (const event of EVENTS)
      media.addEventListener(event, updateState, { signal: abortController.signal });
    media.addEventListener('play', () => pauseOthers(media), { signal: abortController.signal });
    pauseWhenHidden(media, abortController.signal);
    load();
    return () => {
      abortController.abort();
      // stops the download
      media.removeAttribute('src');
      media.load();
    };
  }, [path]);
  return {
    ref,
    ...state.value,
    load,
    toggle() {
      const media = ref.current as Media;
      if (media.paused) void media.play().catch(() => {});
      else media.pause();
    },
    seek(position: number) {
      (ref.current as Media).currentTime = position;
    },
  };
}

export type Player = ReturnType<typeof usePlayer>;
