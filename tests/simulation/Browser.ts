import type { EventEmitter } from 'node:events';
import { Connection, Track } from './Connection';
import type { Network } from './Network';
import type { Relay } from './Relay';
import { Socket } from './sockets';

interface Player {
  srcObject: { tracks: Track[] } | null;
}

const DEVICES = [
  { kind: 'audioinput', deviceId: 'mic', label: 'mic' },
  { kind: 'videoinput', deviceId: 'camera', label: 'camera' },
  { kind: 'videoinput', deviceId: 'back', label: 'back' },
  { kind: 'audiooutput', deviceId: 'speaker', label: 'speaker' },
];

/** Simulates the browser APIs that a meeting uses, without a page and without packets. */
export class Browser {
  readonly connections = new Set<Connection>();
  /** The tracks of devices that are being captured. */
  readonly tracks = new Set<Track>();
  readonly #players = new Set<Player>();
  readonly #window = new EventTarget();
  readonly #navigator = {
    mediaDevices: {
      addEventListener() {},
      enumerateDevices: async () => DEVICES,
      getUserMedia: ({ audio }: MediaStreamConstraints) =>
        audio ? this.#capture('audio', 'mic') : this.#capture('video', 'camera'),
      getDisplayMedia: () => this.#capture('video', 'screen'),
    },
    permissions: { query: async () => ({ state: 'granted' }) },
    onLine: true,
    userAgent: '',
  };

  constructor(
    readonly network: Network,
    readonly relay: Relay,
    private readonly server: EventEmitter,
  ) {}

  get players() {
    return [...this.#players].filter(({ srcObject }) => srcObject);
  }

  plays = (track: Track) => this.players.some(({ srcObject }) => srcObject?.tracks.includes(track));

  /** Sets `navigator.onLine`, as the system does if it notices that the network is lost. */
  setOnline(isOnline: boolean) {
    this.#navigator.onLine = isOnline;
    const event = new Event(isOnline ? 'online' : 'offline');
    this.network.device.take(() => void this.#window.dispatchEvent(event));
  }

  #captured = (what: string) => [...this.tracks].filter((track) => track.what === what);

  /** Unplugs a headset or a camera, which ends its tracks. Returns whether there were any. */
  unplug(what: string) {
    const tracks = this.#captured(what);
    for (const track of tracks) {
      track.stop();
      track.onended?.();
    }
    return tracks.length > 0;
  }

  /** The system mutes the microphone during a phone call. */
  setMutedBySystem(isMuted: boolean) {
    const tracks = this.#captured('mic');
    for (const track of tracks) {
      track.muted = isMuted;
      (isMuted ? track.onmute : track.onunmute)?.();
    }
    return tracks.length > 0;
  }

  captureScreen = () => this.#capture('video', 'screen').then((stream) => stream.getTracks()[0]!);

  /** Closes the page. With `isKilled` there is no `pagehide` event, and the sockets close abnormally. */
  closePage(isKilled: boolean) {
    if (!isKilled) this.#window.dispatchEvent(new Event('pagehide'));
    this.network.device.fallAsleep();
    for (const socket of [...this.network.sockets]) {
      socket.onclose = socket.onmessage = socket.onopen = null;
      socket.close(isKilled ? 1006 : 1001);
    }
    for (const track of [...this.tracks]) track.stop();
    this.connections.clear();
  }

  async #capture(kind: 'audio' | 'video', what: string) {
    await this.network.device.sleep(50 + 400 * this.network.random.next());
    const track = new Track(kind, what, this.tracks);
    return { getTracks: () => [track] };
  }

  /** Returns the global variables for the application. */
  globals(fetch: (url: string, init?: RequestInit) => Promise<unknown>) {
    const browser = this;
    const location = { origin: 'http://localhost', search: '' };
    const stored = new Map<string, string>();
    return {
      fetch,
      window: Object.assign(this.#window, { location }),
      location,
      localStorage: {
        getItem: (key: string) => stored.get(key) ?? null,
        setItem: (key: string, value: string) => void stored.set(key, value),
        removeItem: (key: string) => void stored.delete(key),
      },
      navigator: this.#navigator,
      WebSocket: class extends Socket {
        constructor(url: string) {
          super(url, browser.network, browser.server);
        }
      },
      RTCPeerConnection: class extends Connection {
        constructor() {
          super(browser);
        }
      },
      MediaStream: class {
        constructor(readonly tracks: Track[]) {}
      },
      Audio: class implements Player {
        srcObject = null;
        constructor() {
          browser.#players.add(this);
        }
        async play() {}
      },
    };
  }
}

/** Returns the tracks that `to` receives from `from`, because the relay forwards them and both connections work. */
export function tracksReceived(from: Browser, to: Browser) {
  const all: { what: string; track: Track }[] = [];
  for (const { from: stream, transport, ssrc, isStarted } of from.relay.deliveries.values()) {
    if (!isStarted || stream.paused || !from.relay.streams.has(stream.id)) continue;
    const find = (browser: Browser, transport: object, ssrc: number) =>
      [...browser.connections]
        .filter((one) => one.relayTransport === transport)
        .flatMap(({ transceivers }) => transceivers)
        .find((one) => one.ssrc === ssrc);
    const sent = find(from, stream.transport, stream.ssrc)?.sender.track;
    const got = find(to, transport, ssrc)?.receiver.track;
    if (sent?.enabled && sent.readyState === 'live' && got?.readyState === 'live')
      all.push({ what: sent.what, track: got });
  }
  return all;
}
