import type { Browser } from './Browser';

/** After this time without packets, a connection is `disconnected` or `failed`. */
const TIMEOUTS_MS = { disconnected: 5000, failed: 20_000 };
/** How often a connection checks whether packets arrive. */
const CHECK_INTERVAL_MS = 500;

/** The last number that was used for a track id or an SSRC. */
let lastNumber = 1000;

export class Track {
  readonly id = `track${++lastNumber}`;
  enabled = true;
  muted = false;
  readyState = 'live';
  onended?: () => void;
  onmute?: () => void;
  onunmute?: () => void;

  /** `what` is the captured device. It is empty for received tracks. */
  constructor(
    readonly kind: string,
    readonly what: string,
    private readonly captured: Set<Track>,
  ) {
    if (what) captured.add(this);
  }

  stop() {
    this.readyState = 'ended';
    this.captured.delete(this);
  }
  clone = () => new Track(this.kind, this.what, this.captured);
  getSettings = () => ({ deviceId: this.what });
}

const noStats = async () => new Map();

class Sender {
  readonly getStats = noStats;
  constructor(
    public track: Track | null,
    private readonly encodings: object[],
  ) {}
  async replaceTrack(track: Track | null) {
    this.track = track;
  }
  getParameters = () => ({ encodings: this.encodings });
  async setParameters() {}
}

interface Transceiver {
  mid: string | null;
  kind: string;
  ssrc: number;
  direction: string;
  sender: Sender;
  receiver: { track: Track; getStats: () => Promise<Map<string, object>> };
  stop(): void;
}

const SESSION_LINES = ['v=0', 'o=- 1 2 IN IP4 127.0.0.1', 's=-', 't=0 0'];
const TRANSPORT_LINES = [
  'c=IN IP4 0.0.0.0',
  'a=ice-ufrag:near',
  'a=ice-pwd:near',
  'a=fingerprint:sha-256 AA',
];
const EXTENSIONS = [
  'a=extmap:1 urn:ietf:params:rtp-hdrext:ssrc-audio-level',
  'a=extmap:4 urn:ietf:params:rtp-hdrext:sdes:mid',
];
const CODECS = {
  audio: ['a=rtpmap:111 opus/48000/2', 'a=fmtp:111 minptime=10;useinbandfec=1'],
  video: [
    'a=rtpmap:98 VP9/90000',
    'a=rtcp-fb:98 nack',
    'a=rtcp-fb:98 nack pli',
    'a=fmtp:98 profile-id=0',
    'a=rtpmap:99 rtx/90000',
    'a=fmtp:99 apt=98',
  ],
};

/** Returns the SDP lines of one transceiver. */
function describe({ mid, kind, ssrc, direction }: Transceiver, index: number) {
  const isAudio = kind === 'audio';
  const repair = [`a=ssrc-group:FID ${ssrc} ${ssrc + 1}`, `a=ssrc:${ssrc + 1} cname:near`];
  return [
    `m=${kind} 9 UDP/TLS/RTP/SAVPF ${isAudio ? '111' : '98 99'}`,
    ...TRANSPORT_LINES,
    'a=setup:actpass',
    `a=mid:${mid ?? index}`,
    ...EXTENSIONS,
    `a=${direction}`,
    'a=rtcp-mux',
    ...CODECS[isAudio ? 'audio' : 'video'],
    ...(isAudio ? [] : repair),
    `a=ssrc:${ssrc} cname:near`,
  ];
}

/**
 * Simulates an `RTCPeerConnection` without packets. It finds its transport at the relay by the ICE credentials in the
 * SDP.
 */
export class Connection {
  connectionState = 'new';
  signalingState = 'stable';
  onconnectionstatechange?: () => void;
  transceivers: Transceiver[] = [];
  /** The ICE credentials of the SFU in use, and those in the latest remote description. */
  #credential = '';
  #nextCredential = '';
  #undo = () => {};
  #lastPacketAt = 0;

  constructor(private readonly browser: Browser) {
    browser.connections.add(this);
  }

  get #time() {
    return this.browser.network.device;
  }

  addTransceiver = (given: Track | string, { sendEncodings = [{}] }: { sendEncodings?: object[] } = {}) => {
    const track = typeof given === 'string' ? null : given;
    const kind = typeof given === 'string' ? given : given.kind;
    // the following number is the SSRC for retransmissions
    lastNumber += 2;
    return this.#add(kind, track, null, lastNumber, 'sendonly', sendEncodings);
  };
  getTransceivers = () => this.transceivers;
  createDataChannel = () => ({ close() {} });
  restartIce() {}
  createOffer = () => this.#describe();
  createAnswer = () => this.#describe();

  #add(
    kind: string,
    track: Track | null,
    mid: string | null,
    ssrc: number,
    direction: string,
    encodings: object[] = [{}],
  ) {
    const transceiver: Transceiver = {
      mid,
      kind,
      ssrc,
      direction,
      sender: new Sender(track, encodings),
      receiver: {
        track: new Track(kind, '', this.browser.tracks),
        getStats: async () => this.browser.relay.receivedStats(this.#credential, transceiver.ssrc),
      },
      stop: () => {
        this.transceivers = this.transceivers.filter((one) => one !== transceiver);
      },
    };
    this.transceivers.push(transceiver);
    return transceiver;
  }

  async #nextStep() {
    await this.#time.sleep(5);
    if (this.connectionState === 'closed') throw new Error('InvalidStateError: closed');
  }

  async #describe() {
    await this.#nextStep();
    return { sdp: [...SESSION_LINES, ...this.transceivers.flatMap(describe), ''].join('\r\n') };
  }

  async setLocalDescription({ type, sdp = '' }: RTCSessionDescriptionInit) {
    await this.#nextStep();
    if (type === 'rollback') return this.#rollback();
    if (type === 'answer') return this.#completeNegotiation();
    this.signalingState = 'have-local-offer';
    const mids = [...sdp.matchAll(/^a=mid:(.*?)\r?$/gm)].map(([, mid]) => mid!);
    const added = this.transceivers.filter(({ mid }) => mid === null);
    this.transceivers.forEach((one, index) => {
      one.mid = mids[index]!;
    });
    this.#undo = () => {
      for (const one of added) one.mid = null;
    };
  }

  async setRemoteDescription({ type, sdp = '' }: RTCSessionDescriptionInit) {
    await this.#nextStep();
    if (type === 'rollback') return this.#rollback();
    this.#nextCredential = /^a=ice-ufrag:(\S+)/m.exec(sdp)?.[1] ?? '';
    if (type === 'answer') return this.#completeNegotiation();
    this.signalingState = 'have-remote-offer';
    const before = this.transceivers;
    this.transceivers = [];
    for (const section of sdp.split(/^(?=m=)/m).slice(1)) {
      const [, kind = '', port] = /^m=(\w+) (\d+)/.exec(section)!;
      if (port === '0') continue;
      const mid = /^a=mid:(\S+)/m.exec(section)![1]!;
      const ssrc = Number(/^a=ssrc:(\d+)/m.exec(section)?.[1] ?? 0);
      const known = before.find((one) => one.mid === mid);
      if (known) this.transceivers.push(Object.assign(known, { ssrc }));
      else this.#add(kind, null, mid, ssrc, 'recvonly');
    }
    this.#undo = () => {
      this.transceivers = before;
    };
  }

  #rollback() {
    this.#undo();
    this.signalingState = 'stable';
  }

  #completeNegotiation() {
    this.signalingState = 'stable';
    if (this.#nextCredential === this.#credential) return;
    const isFirst = !this.#credential;
    this.#credential = this.#nextCredential;
    this.#lastPacketAt = this.#time.elapsed();
    if (isFirst || this.connectionState === 'failed') this.#change('connecting');
    if (isFirst) void this.#checkPackets();
  }

  /** Returns the transport of the relay, if packets get through to it. */
  get relayTransport() {
    const { network, relay } = this.browser;
    const isInterrupted = network.isInterrupted('media') || network.device.isAsleep;
    const isCut = !this.#credential || this.connectionState === 'closed' || isInterrupted;
    return isCut ? undefined : relay.find(this.#credential);
  }

  async #checkPackets() {
    // ICE and DTLS take three round trips
    for (
      let pause = 100 + 6 * this.browser.network.delay('media');
      this.connectionState !== 'closed';
      pause = CHECK_INTERVAL_MS
    ) {
      await this.#time.sleep(pause);
      if (this.connectionState === 'failed' || this.connectionState === 'closed') continue;
      const silentMs = this.#time.elapsed() - this.#lastPacketAt;
      if (this.relayTransport) {
        this.#lastPacketAt = this.#time.elapsed();
        this.#change('connected');
      } else if (silentMs > TIMEOUTS_MS.failed) this.#change('failed');
      else if (silentMs > TIMEOUTS_MS.disconnected && this.connectionState === 'connected')
        this.#change('disconnected');
    }
  }

  #change(state: string) {
    if (state === this.connectionState) return;
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }

  close() {
    this.connectionState = 'closed';
    this.browser.connections.delete(this);
  }
}
