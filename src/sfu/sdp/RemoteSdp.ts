import { type MediaDescription, type SessionDescription, write } from 'sdp-transform';
import type {
  MediaKind,
  RtpCodecParameters,
  RtpHeaderExtensionParameters,
  RtpParameters,
} from '../records/rtp';
import type { IceCandidate, IceParameters, SctpParameters, TransportDescription } from '../records/transport';
import { writeParameters } from './local';

/** The SFU's side of one consumer. */
export interface RemoteStream {
  mid: string;
  kind: MediaKind;
  trackId: string;
  rtpParameters: RtpParameters;
}

const DATA_CHANNELS = 'datachannel';

/**
 * The description that the SFU would give of its side of a transport, which it never does itself. Section by section
 * it stands opposite the local description. Every change gives a new one, and the old one stays as it was: a
 * description counts once the engine has taken it.
 */
export class RemoteSdp {
  constructor(
    private transport: Omit<TransportDescription, 'id'>,
    private sections: readonly MediaDescription[] = [],
    private version = 1,
  ) {}

  #with(sections: readonly MediaDescription[], transport = this.transport) {
    return new RemoteSdp(transport, sections, this.version + 1);
  }

  #replace(index: number, section: MediaDescription) {
    const sections = [...this.sections];
    sections[index] = section;
    return this.#with(sections);
  }

  withIceParameters = (iceParameters: IceParameters) =>
    this.#with(this.sections, { ...this.transport, iceParameters });

  has = (mid: string) => this.sections.some((section) => section.mid === mid);

  /** Answers the section that the local offer has at `index`. */
  withAnswer(
    index: number,
    offer: MediaDescription,
    codecs: RtpCodecParameters[],
    extensions: RtpHeaderExtensionParameters[],
  ) {
    return this.#replace(index, {
      ...mediaSection(offer.type, offer.mid!, codecs, extensions),
      protocol: offer.protocol,
      direction: 'recvonly',
      extmapAllowMixed: offer.extmapAllowMixed,
      ...(offer.simulcast && { simulcast: { dir1: 'recv', list1: offer.simulcast.list1 } }),
      rids: offer.rids
        ?.filter(({ direction }) => direction === 'send')
        .map(({ id }) => ({ id, direction: 'recv' })),
    });
  }

  /** Offers streams, in the places of those that have ended as long as there are any. */
  withStreams(streams: RemoteStream[]) {
    const sections = [...this.sections];
    const taken = new Set(sections.flatMap(({ ssrcs = [] }) => ssrcs.map(({ id }) => id)));
    for (const stream of streams) {
      const section = streamSection(stream);
      for (const { id } of section.ssrcs ?? []) {
        /** The engine would not only refuse this stream, but every later one as well. */
        if (taken.has(id)) throw new Error(`ssrc ${id} is in use`);
        taken.add(id);
      }
      const ended = sections.findIndex(({ port }) => port === 0);
      sections[ended < 0 ? sections.length : ended] = section;
    }
    return this.#with(sections);
  }

  get carriesData() {
    return this.has(DATA_CHANNELS);
  }

  withDataChannels({ port, maxMessageSize }: SctpParameters) {
    return this.#replace(this.sections.length, {
      ...section('application', DATA_CHANNELS, 'UDP/DTLS/SCTP'),
      payloads: 'webrtc-datachannel',
      sctpPort: port,
      maxMessageSize,
    });
  }

  /** Ends a section. The first carries the connection of all others, so it only falls silent. */
  without(mid: string) {
    const index = this.sections.findIndex((section) => section.mid === mid);
    if (index < 0) throw new Error(`no media section found with mid "${mid}"`);
    const { type, protocol, port, payloads, rtp, fmtp } = this.sections[index]!;
    return this.#replace(index, {
      ...section(type, mid, protocol),
      port: index === 0 ? port : 0,
      direction: 'inactive',
      payloads,
      rtp,
      fmtp,
      rtcpMux: 'rtcp-mux',
      rtcpRsize: 'rtcp-rsize',
    });
  }

  get offer() {
    return { type: 'offer', sdp: this.#write('actpass') } as const;
  }

  /** The SFU begins the encryption of what this device sends. */
  get answer() {
    return { type: 'answer', sdp: this.#write('active') } as const;
  }

  #write(setup: string) {
    const { iceParameters, iceCandidates, dtlsParameters } = this.transport;
    const [fingerprint] = dtlsParameters.fingerprints.slice(-1);
    const open = this.sections.filter(({ port }) => port > 0);
    const head = write({
      version: 0,
      origin: {
        username: 'sfu-client',
        sessionId: 10000,
        sessionVersion: this.version,
        netType: 'IN',
        ipVer: 4,
        address: '0.0.0.0',
      },
      name: '-',
      timing: { start: 0, stop: 0 },
      icelite: iceParameters.iceLite ? 'ice-lite' : undefined,
      msidSemantic: { semantic: 'WMS', token: '*' },
      fingerprint: fingerprint && { type: fingerprint.algorithm, hash: fingerprint.value },
      groups: [{ type: 'BUNDLE', mids: open.map(({ mid }) => mid).join(' ') }],
      media: [],
    });
    const connection = [
      `a=setup:${setup}`,
      `a=ice-ufrag:${iceParameters.usernameFragment}`,
      `a=ice-pwd:${iceParameters.password}`,
      'a=ice-options:renomination',
      ...iceCandidates.map(candidateLine),
      'a=end-of-candidates',
      '',
    ].join('\r\n');
    return head + this.sections.map((section) => textOf(section) + connection).join('');
  }
}

const candidateLine = ({ foundation, protocol, priority, ip, port, type, tcpType }: IceCandidate) =>
  `a=candidate:${foundation} 1 ${protocol} ${priority} ${ip} ${port} typ ${type}${tcpType ? ` tcptype ${tcpType}` : ''}`;

const texts = new WeakMap<MediaDescription, string>();

/** Of the hundreds of sections that a big meeting has, most are the same in the next description. */
function textOf(section: MediaDescription): string {
  const known = texts.get(section);
  if (known) return known;
  const whole = write({ media: [section] } as SessionDescription);
  const text = whole.slice(whole.search(/^m=/m));
  texts.set(section, text);
  return text;
}

function streamSection({ mid, kind, trackId, rtpParameters }: RemoteStream): MediaDescription {
  const { codecs, headerExtensions, encodings, rtcp } = rtpParameters;
  const [encoding] = encodings;
  if (encoding?.ssrc === undefined) throw new Error('no ssrc in the first encoding');
  const sources = [encoding.ssrc, encoding.rtx?.ssrc].filter((ssrc): ssrc is number => ssrc !== undefined);
  return {
    ...mediaSection(kind, mid, codecs, headerExtensions),
    direction: 'sendonly',
    msid: [{ id: rtcp.cname || '-', appdata: trackId }],
    ssrcs: rtcp.cname ? sources.map((id) => ({ id, attribute: 'cname', value: rtcp.cname })) : undefined,
    ssrcGroups: sources.length > 1 ? [{ semantics: 'FID', ssrcs: sources.join(' ') }] : undefined,
  };
}

const section = (type: string, mid: string, protocol: string): MediaDescription => ({
  type,
  mid,
  protocol,
  port: 7,
  connection: { version: 4, ip: '127.0.0.1' },
  rtp: [],
  fmtp: [],
});

const mediaSection = (
  type: string,
  mid: string,
  codecs: RtpCodecParameters[],
  extensions: RtpHeaderExtensionParameters[],
): MediaDescription => ({
  ...section(type, mid, 'UDP/TLS/RTP/SAVPF'),
  payloads: codecs.map(({ payloadType }) => payloadType).join(' '),
  rtp: codecs.map(({ payloadType, mimeType, clockRate, channels = 1 }) => ({
    payload: payloadType,
    codec: mimeType.slice(mimeType.indexOf('/') + 1),
    rate: clockRate,
    encoding: channels > 1 ? channels : undefined,
  })),
  fmtp: codecs
    .map(({ payloadType, parameters }) => ({ payload: payloadType, config: writeParameters(parameters) }))
    .filter(({ config }) => config),
  rtcpFb: codecs.flatMap(({ payloadType, rtcpFeedback }) =>
    rtcpFeedback.map(({ type, parameter }) => ({
      payload: payloadType,
      type,
      subtype: parameter || undefined,
    })),
  ),
  ext: extensions.map(({ uri, id }) => ({ value: id!, uri: uri! })),
  rtcpMux: 'rtcp-mux',
  rtcpRsize: 'rtcp-rsize',
});
