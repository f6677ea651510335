import { type MediaDescription, type SessionDescription, write } from 'sdp-transform';
import type {
  MediaKind,
  RtpCodecParameters,
  RtpHeaderExtensionParameters,
  RtpParameters,
} from '../records/rtp';
import type { IceCandidate, IceParameters, SctpParameters, TransportDescription } from '../records/transport';
import { writeParameters } from './local';

/** A stream that the SFU sends. */
export interface RemoteStream {
  mid: string;
  kind: MediaKind;
  trackId: string;
  rtpParameters: RtpParameters;
}

const DATA_CHANNELS = 'datachannel';
const MID_EXTENSION = 'urn:ietf:params:rtp-hdrext:sdes:mid';

/**
 * The SFU's session description of a transport. The SFU doesn't write SDP, so the client does. It has the same media
 * sections as the browser's description, in the same order. Every change returns a new object. The caller keeps it only
 * if the browser has accepted it.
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

  /** Adds the answer to the section that the browser's offer has at `index`. */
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

  /** Adds sections for new streams. They replace sections of ended streams, if there are any. */
  withStreams(streams: RemoteStream[]) {
    const sections = [...this.sections];
    const usedSsrcs = new Set(sections.flatMap(({ ssrcs = [] }) => ssrcs.map(({ id }) => id)));
    for (const stream of streams) {
      const section = streamSection(stream);
      for (const { id } of section.ssrcs ?? []) {
        /** The browser would reject this description, and every later one as well. */
        if (usedSsrcs.has(id)) throw new Error(`ssrc ${id} is in use`);
        usedSsrcs.add(id);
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
      ...emptySection('application', DATA_CHANNELS, 'UDP/DTLS/SCTP'),
      payloads: 'webrtc-datachannel',
      sctpPort: port,
      maxMessageSize,
    });
  }

  /**
   * Closes a section. The first one only becomes inactive, because all others use its connection. It keeps its header
   * extensions, because Chromium offers no others for new tracks of the same kind.
   */
  without(mid: string) {
    const index = this.sections.findIndex((section) => section.mid === mid);
    if (index < 0) throw new Error(`no media section found with mid "${mid}"`);
    const { type, protocol, port, payloads, rtp, fmtp, ext } = this.sections[index]!;
    return this.#replace(index, {
      ...emptySection(type, mid, protocol),
      port: index === 0 ? port : 0,
      direction: 'inactive',
      payloads,
      rtp,
      fmtp,
      ext,
      rtcpMux: 'rtcp-mux',
      rtcpRsize: 'rtcp-rsize',
    });
  }

  get offer() {
    return { type: 'offer', sdp: this.#write('actpass') } as const;
  }

  /** With "active", the SFU starts the DTLS handshake. */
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
    return head + this.sections.map((section) => writeSection(section) + connection).join('');
  }
}

const candidateLine = ({ foundation, protocol, priority, ip, port, type, tcpType }: IceCandidate) =>
  `a=candidate:${foundation} 1 ${protocol} ${priority} ${ip} ${port} typ ${type}${tcpType ? ` tcptype ${tcpType}` : ''}`;

const writtenSections = new WeakMap<MediaDescription, string>();

/**
 * Writes a section, or returns it from the cache. A large meeting has hundreds of sections, and most of them don't
 * change.
 */
function writeSection(section: MediaDescription): string {
  const cached = writtenSections.get(section);
  if (cached) return cached;
  const whole = write({ media: [section] } as SessionDescription);
  const text = whole.slice(whole.search(/^m=/m));
  writtenSections.set(section, text);
  return text;
}

/**
 * The browser assigns packets to sections by SSRC. It must not read their `mid`, because sections have numbers of the
 * client: the SFU may give a new stream the `mid` of an ended one, whose section can't be used again.
 */
function streamSection({ mid, kind, trackId, rtpParameters }: RemoteStream): MediaDescription {
  const { codecs, headerExtensions, encodings, rtcp } = rtpParameters;
  const [encoding] = encodings;
  if (encoding?.ssrc === undefined) throw new Error('no ssrc in the first encoding');
  const cname = rtcp.cname || '-';
  const sources = [encoding.ssrc, encoding.rtx?.ssrc].filter((ssrc): ssrc is number => ssrc !== undefined);
  const extensions = headerExtensions.filter(({ uri }) => uri !== MID_EXTENSION);
  return {
    ...mediaSection(kind, mid, codecs, extensions),
    direction: 'sendonly',
    msid: [{ id: cname, appdata: trackId }],
    ssrcs: sources.map((id) => ({ id, attribute: 'cname', value: cname })),
    ssrcGroups: sources.length > 1 ? [{ semantics: 'FID', ssrcs: sources.join(' ') }] : undefined,
  };
}

const emptySection = (type: string, mid: string, protocol: string): MediaDescription => ({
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
  ...emptySection(type, mid, 'UDP/TLS/RTP/SAVPF'),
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
