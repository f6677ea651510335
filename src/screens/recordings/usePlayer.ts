import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { onAbort } from '../../core/abortSignals';
import { navigation } from '../../core/navigation';
import { addressOfRecording } from '../../platform/servedMedia';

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

/** Times are in seconds; the duration is 0 until it is known. */
function read(media: HTMLMediaElement) {
  const { duration, currentTime: position, buffered, paused, ended, error } = media;
  const parts = Array.from(
    { length: buffered.length },
    (_, at) => [buffered.start(at), buffered.end(at)] as const,
  );
  return {
    position,
    duration: Number.isFinite(duration) ? duration : 0,
    loaded: parts.find(([start, end]) => start <= position && position <= end)?.[1] ?? 0,
    isReady: media.readyState >= media.HAVE_METADATA,
    isWaiting: media.networkState === media.NETWORK_LOADING && media.readyState < media.HAVE_FUTURE_DATA,
    isPlaying: !paused && !ended,
    hasEnded: ended,
    hasFailed: error !== null,
  };
}
type Playing = ReturnType<typeof read>;

const NOTHING_YET: Playing = {
  position: 0,
  duration: 0,
  loaded: 0,
  isReady: false,
  isWaiting: true,
  isPlaying: false,
  hasEnded: false,
  hasFailed: false,
};

/** What people hear: they listen to one recording at a time. */
let heard: HTMLMediaElement | undefined;

function hearOnly(media: HTMLMediaElement) {
  if (heard !== media) heard?.pause();
  heard = media;
}

/** Nobody wants to hear a recording in a meeting that covers its page, nor a film that goes on in the background. */
function pauseOutOfSight(media: HTMLMediaElement, abortSignal: AbortSignal) {
  const page = navigation.current.value;
  onAbort(
    abortSignal,
    navigation.current.subscribe((current) => current === page || media.pause()),
  );
  const pauseFilm = () => document.hidden && media instanceof HTMLVideoElement && media.pause();
  document.addEventListener('visibilitychange', pauseFilm, { signal: abortSignal });
}

/** Plays a recording in the media element that gets the `ref`, for as long as that is there. */
export function usePlayer<Media extends HTMLMediaElement>(path: string) {
  const ref = useRef<Media>(null);
  const state = useSignal(NOTHING_YET);
  /** After a failure it goes on where it was. */
  const load = () => {
    const media = ref.current as Media;
    const { currentTime } = media;
    media.src = addressOfRecording(path) ?? '';
    media.currentTime = currentTime;
  };
  useEffect(() => {
    const media = ref.current as Media;
    const abortController = new AbortController();
    const follow = () => {
      state.value = read(media);
    };
    for (const event of EVENTS) media.addEventListener(event, follow, { signal: abortController.signal });
    media.addEventListener('play', () => hearOnly(media), { signal: abortController.signal });
    pauseOutOfSight(media, abortController.signal);
    load();
    return () => {
      abortController.abort();
      // what is still on its way would come for nobody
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
