import { type MediaDescription, parse, parseParams, type SessionDescription } from 'sdp-transform';
import type {
  MediaKind,
  RtpCapabilities,
  RtpCodecCapability,
  RtpEncodingParameters,
  RtpHeaderExtension,
  RtpHeaderExtensionParameters,
  RtpParameters,
} from '../records/rtp';
import type { DtlsParameters, DtlsRole } from '../records/transport';

/** Reads and changes the browser's session descriptions. */

/** The parser converts strings of digits to numbers. Mids are compared with strings, so they are converted back. */
export function parseSdp(sdp: string): SessionDescription {
  const session = parse(sdp);
  for (const media of session.media) media.mid = String(media.mid);
  return session;
}

/** Reads "a=1;b=x" into an object. Integers become numbers. */
const readParameters = (config: string): Record<string, string | number> =>
  Object.fromEntries(
    Object.entries(parseParams(String(config))).map(([key, value]) => [key.trim(), value ?? '']),
  );

export const writeParameters = (parameters: Record<string, unknown>) =>
  Object.entries(parameters)
    .map(([key, value]) => (value === '' ? key : `${key}=${value}`))
    .join(';');

/** Returns the codecs and header extensions of the first audio and the first video section. */
export function extractRtpCapabilities({ media }: SessionDescription): RtpCapabilities {
  const sections = (['audio', 'video'] as const).flatMap(
    (kind) => media.find(({ type }) => type === kind) ?? [],
  );
  return {
    codecs: sections.flatMap(codecsOf),
    headerExtensions: sections.flatMap(headerExtensionsOf),
    fecMechanisms: [],
  };
}

const codecsOf = ({ type, rtp, fmtp, rtcpFb = [] }: MediaDescription): RtpCodecCapability[] =>
  rtp.map(({ payload, codec, rate, encoding }) => {
    const parameters = readParameters(fmtp.find((line) => line.payload === payload)?.config ?? '');
    const profile = parameters['profile-level-id'];
    if (profile !== undefined) parameters['profile-level-id'] = String(profile);
    return {
      kind: type as MediaKind,
      mimeType: `${type}/${codec}`,
      preferredPayloadType: payload,
      clockRate: rate!,
      channels: encoding,
      parameters,
      rtcpFeedback: rtcpFb
        .filter((feedback) => feedback.payload === payload)
        .map((feedback) => ({ type: feedback.type, parameter: feedback.subtype ?? '' })),
    };
  });

const headerExtensionsOf = ({ type, ext = [] }: MediaDescription): RtpHeaderExtension[] =>
  ext
    .filter((line) => !line['encrypt-uri'])
    .map(({ uri, value }) => ({ kind: type as MediaKind, uri, preferredId: value, direction: 'sendonly' }));

/**
 * Returns the extensions that the section contains as well, with the section's ids, because these differ between
 * connections.
 */
export const extensionsIn = ({ ext = [] }: MediaDescription, extensions: RtpHeaderExtensionParameters[]) =>
  extensions.flatMap((extension) => {
    const line = ext.find(({ uri }) => uri === extension.uri);
    return line ? { ...extension, id: line.value } : [];
  });

const ROLES: Record<string, DtlsRole> = { active: 'client', passive: 'server' };

export function extractDtlsParameters(session: SessionDescription): DtlsParameters {
  const section = session.media.find(({ iceUfrag, port }) => iceUfrag && port);
  const fingerprint = section?.fingerprint ?? session.fingerprint;
  if (!section || !fingerprint) throw new Error('no active media section found');
  return {
    role: ROLES[section.setup ?? ''] ?? 'auto',
    fingerprints: [{ algorithm: fingerprint.type, value: fingerprint.hash }],
  };
}

export const getCname = ({ ssrcs = [] }: MediaDescription) =>
  String(ssrcs.find(({ attribute }) => attribute === 'cname')?.value ?? '');

export function getRtpEncodings(media: MediaDescription): RtpEncodingParameters[] {
  const sources = new Set(media.ssrcs?.map(({ id }) => id));
  if (!sources.size) throw new Error('no a=ssrc lines found');
  /** Each SSRC with that of its retransmissions. */
  const pairs = (media.ssrcGroups ?? [])
    .filter(({ semantics }) => semantics === 'FID')
    .map(({ ssrcs }) => ssrcs.split(' ').map(Number) as [number, number?])
    .filter(([ssrc]) => sources.has(ssrc));
  for (const ssrc of pairs.flat()) sources.delete(ssrc!);
  const alone = [...sources].map((ssrc): [number, number?] => [ssrc]);
  return [...pairs, ...alone].map(([ssrc, rtx]) => ({
    active: true,
    ssrc,
    ...(rtx && { rtx: { ssrc: rtx } }),
  }));
}

/**
 * Makes browsers without `scalabilityMode` send VP9 in layers. They send as many layers as the section has SSRCs, all
 * of them with the first SSRC.
 */
export function withLayers(offer: string, mid: string, layers: number): string {
  if (layers < 2) return offer;
  const media = parseSdp(offer).media.find((one) => one.mid === mid)!;
  const { ssrc = 0, rtx } = getRtpEncodings(media)[0]!;
  const describe = (source: number) =>
    ['cname', 'msid'].map((name) => {
      const value = media.ssrcs?.find(({ attribute }) => attribute === name)?.value ?? '';
      return `a=ssrc:${source} ${name}:${value}`;
    });
  const sources = Array.from({ length: layers }, (_, i) => ssrc + i);
  const retransmissions = rtx?.ssrc ? sources.map((_, i) => rtx.ssrc! + i) : [];
  const lines = [
    `a=ssrc-group:SIM ${sources.join(' ')}`,
    ...sources.flatMap(describe),
    ...retransmissions.flatMap((rtx, i) => [...describe(rtx), `a=ssrc-group:FID ${sources[i]} ${rtx}`]),
  ];
  return offer
    .split(/^(?=m=)/m)
    .map((section) =>
      /^a=mid:(.*)/m.exec(section)?.[1] === mid
        ? `${section.replace(/^a=ssrc.*\r\n/gm, '')}${lines.join('\r\n')}\r\n`
        : section,
    )
    .join('');
}

/**
 * Adds the parameter "stereo" to the answer for each stereo stream, because the browser plays it in mono otherwise.
 * Uses regular expressions, because an SDP parser takes too long for hundreds of sections.
 */
export function withStereo(answer: string, streams: { mid: string; rtpParameters: RtpParameters }[]): string {
  const lines = new Map<string, [start: string, stereo: 0 | 1]>();
  for (const { mid, rtpParameters } of streams) {
    for (const { mimeType, payloadType, parameters } of rtpParameters.codecs) {
      const stereo = parameters['sprop-stereo'];
      if (!/^audio\/opus$/i.test(mimeType) || stereo === undefined) continue;
      lines.set(mid, [`a=fmtp:${payloadType} `, Number(stereo) > 0 ? 1 : 0]);
    }
  }
  if (!lines.size) return answer;
  return answer
    .split(/^(?=m=)/m)
    .map((section) => {
      const [start, stereo] = lines.get(/^a=mid:(.*)/m.exec(section)?.[1] ?? '') ?? [];
      if (!start) return section;
      return section.replace(
        new RegExp(`^${start}(.*)`, 'm'),
        (_, config) => start + writeParameters({ ...readParameters(config), stereo }),
      );
    })
    .join('');
}
