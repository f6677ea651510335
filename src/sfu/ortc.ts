/*
 * Finds the codecs and header extensions that the browser and the SFU have in common, and derives
 * from them what the client receives, offers and answers. `getExtendedRtpCapabilities` runs first;
 * its result, which keeps the numbers of both sides next to each other, is the input for the later
 * steps. Receiving uses the SFU's payload types, sending the browser's, in the answer too. The
 * capabilities have to be validated before, because fields such as `preferredPayloadType` are read
 * as present.
 */
import { answerProfileLevelId, isSameProfile } from './h264';
import type {
  MediaKind,
  RtcpFeedback,
  RtpCapabilities,
  RtpCodecCapability,
  RtpCodecParameters,
  RtpHeaderDirection,
  RtpParameters,
} from './records/rtp';

/**
 * The codecs and header extensions that both the browser and the SFU support. Each side has its own payload types and
 * ids.
 */
export interface ExtendedRtpCapabilities {
  /** In the router's order of preference. */
  codecs: ExtendedRtpCodec[];
  headerExtensions: ExtendedRtpHeaderExtension[];
}

/**
 * One codec of both sides. Its name and clock rate come from the browser, and its feedback
 * contains only entries that both sides list.
 */
interface ExtendedRtpCodec {
  kind: MediaKind;
  mimeType: string;
  clockRate: number;
  channels?: number;
  rtcpFeedback: RtcpFeedback[];
  localPayloadType: number;
  remotePayloadType: number;
  /** The payload types for retransmission. Both are set, or neither. */
  localRtxPayloadType?: number;
  remoteRtxPayloadType?: number;
  /**
   * For H.264, both parameter sets carry the agreed `profile-level-id`; for other codecs, each
   * side keeps its own.
   */
  localParameters: Parameters;
  remoteParameters: Parameters;
}

/**
 * An extension of both sides, with the browser's id for sending and the SFU's id for receiving.
 */
interface ExtendedRtpHeaderExtension {
  kind: MediaKind;
  uri: string;
  sendId: number;
  recvId: number;
  encrypt: boolean;
  /** From the client's point of view. */
  direction: RtpHeaderDirection;
}

type Parameters = Record<string, unknown>;
type Codec = Pick<RtpCodecCapability, 'mimeType' | 'clockRate' | 'channels' | 'parameters'>;

const TRANSPORT_CC = 'http://www.ietf.org/id/draft-holmer-rmcat-transport-wide-cc-extensions-01';
const ABS_SEND_TIME = 'http://www.webrtc.org/experiments/rtp-hdrext/abs-send-time';

export function getExtendedRtpCapabilities(
  local: RtpCapabilities,
  remote: RtpCapabilities,
): ExtendedRtpCapabilities {
  return {
    codecs: remote.codecs
      .filter((codec) => !isRtxCodec(codec))
      .flatMap((theirs) => {
        const ours = local.codecs.find((codec) => matchCodecsStrictly(codec, theirs));
        return ours ? extendedCodec(ours, theirs, local, remote) : [];
      }),
    headerExtensions: remote.headerExtensions.flatMap((theirs) => {
      const ours = local.headerExtensions.find(({ kind, uri }) => kind === theirs.kind && uri === theirs.uri);
      if (!ours) return [];
      return {
        kind: theirs.kind,
        uri: theirs.uri!,
        sendId: ours.preferredId!,
        recvId: theirs.preferredId!,
        encrypt: ours.preferredEncrypt!,
        direction: REVERSED[theirs.direction],
      };
    }),
  };
}

/**
 * The SFU states directions from its own side: what it only sends, the client only receives.
 */
const REVERSED: Record<RtpHeaderDirection, RtpHeaderDirection> = {
  sendrecv: 'sendrecv',
  recvonly: 'sendonly',
  sendonly: 'recvonly',
  inactive: 'inactive',
};

function extendedCodec(
  ours: RtpCodecCapability,
  theirs: RtpCodecCapability,
  local: RtpCapabilities,
  remote: RtpCapabilities,
): ExtendedRtpCodec {
  // Retransmission needs a payload type on both sides; if one is missing, neither is stored, and
  // the codec is used without it.
  const localRtx = rtxFor(ours, local);
  const remoteRtx = rtxFor(theirs, remote);
  return {
    kind: ours.kind,
    mimeType: ours.mimeType,
    clockRate: ours.clockRate,
    channels: ours.channels,
    rtcpFeedback: ours.rtcpFeedback.flatMap(
      (feedback) =>
        theirs.rtcpFeedback.find(
          ({ type, parameter }) => type === feedback.type && parameter === feedback.parameter,
        ) ?? [],
    ),
    localPayloadType: ours.preferredPayloadType!,
    remotePayloadType: theirs.preferredPayloadType!,
    ...(localRtx && remoteRtx && { localRtxPayloadType: localRtx, remoteRtxPayloadType: remoteRtx }),
    localParameters: withAgreedProfile(ours, ours, theirs),
    remoteParameters: withAgreedProfile(theirs, ours, theirs),
  };
}

/**
 * Finds the rtx codec whose `apt` is the payload type of the given one: for VP8 with 96 and rtx 97
 * with `apt` 96, the result is 97. The comparison is strict, so `apt` has to be a number.
 */
const rtxFor = ({ preferredPayloadType }: RtpCodecCapability, { codecs }: RtpCapabilities) =>
  codecs.find((codec) => isRtxCodec(codec) && codec.parameters.apt === preferredPayloadType)
    ?.preferredPayloadType;

const isRtxCodec = ({ mimeType }: { mimeType: string }) => /.\/rtx$/.test(mimeType);

/** Compares without the profile. `matchCodecsStrictly` compares the profile as well. */
function matchCodecs(a: Codec, b: Codec): boolean {
  const typeOf = (codec: Codec) => codec.mimeType.toLowerCase();
  // A missing value counts as 0, the default packetization mode.
  const isSame = (key: string) => (a.parameters[key] ?? 0) === (b.parameters[key] ?? 0);
  if (typeOf(a) !== typeOf(b) || a.clockRate !== b.clockRate || a.channels !== b.channels) return false;
  return typeOf(a) !== 'video/h264' || isSame('packetization-mode');
}

function matchCodecsStrictly(ours: Codec, theirs: Codec): boolean {
  if (!matchCodecs(ours, theirs)) return false;
  switch (ours.mimeType.toLowerCase()) {
    case 'video/h264':
      return isSameProfile(ours.parameters, theirs.parameters);
    case 'video/vp9':
      return (ours.parameters['profile-id'] ?? 0) === (theirs.parameters['profile-id'] ?? 0);
    default:
      return true;
  }
}

/**
 * Returns the parameters of its first argument with the agreed profile and level. With 42e01f and
 * 42e028, both sides get 42e01f; if both allow asymmetric levels, the browser's own level is used.
 * The codecs were matched strictly before, so invalid ids don't reach this call.
 */
function withAgreedProfile({ parameters }: Codec, ours: Codec, theirs: Codec): Parameters {
  if (ours.mimeType.toLowerCase() !== 'video/h264') return parameters;
  const agreed = answerProfileLevelId(ours.parameters, theirs.parameters);
  return agreed ? { ...parameters, 'profile-level-id': agreed } : parameters;
}

export const canSend = (kind: MediaKind, { codecs }: ExtendedRtpCapabilities) =>
  codecs.some((codec) => codec.kind === kind);

/** Returns whether the browser can decode a stream with these parameters, which have to be validated before. */
export const canReceive = (parameters: RtpParameters, { codecs }: ExtendedRtpCapabilities) =>
  codecs.some(({ remotePayloadType }) => remotePayloadType === parameters.codecs[0]?.payloadType);

/**
 * Uses the SFU's payload types and extension ids, so that streams arrive with the numbers the SFU
 * already has, but the browser's codec parameters. Extensions that the client doesn't receive are
 * left out.
 */
export function getRecvRtpCapabilities(extended: ExtendedRtpCapabilities): RtpCapabilities {
  return {
    codecs: extended.codecs.flatMap((codec): RtpCodecCapability[] => {
      const { kind, mimeType, clockRate, channels, rtcpFeedback } = codec;
      const media = {
        kind,
        mimeType,
        preferredPayloadType: codec.remotePayloadType,
        clockRate,
        channels,
        parameters: codec.localParameters,
        rtcpFeedback,
      };
      if (!codec.remoteRtxPayloadType) return [media];
      // `apt` refers to the payload type of the same direction: 101 for VP8 received as 101, even
      // if the browser sends it as 96.
      const rtx = rtxOf(codec, codec.remotePayloadType);
      return [media, { ...rtx, kind, preferredPayloadType: codec.remoteRtxPayloadType }];
    }),
    headerExtensions: extended.headerExtensions
      .filter(({ direction }) => direction === 'sendrecv' || direction === 'recvonly')
      .map(({ kind, uri, recvId, encrypt, direction }) => ({
        kind,
        uri,
        preferredId: recvId,
        preferredEncrypt: encrypt,
        direction,
      })),
    fecMechanisms: [],
  };
}

const rtxOf = ({ kind, clockRate }: ExtendedRtpCodec, apt: number) => ({
  mimeType: `${kind}/rtx`,
  clockRate,
  parameters: { apt },
  rtcpFeedback: [],
});

/** Returns the parameters that the browser offers for sending audio or video. */
export const getSendingRtpParameters = (kind: MediaKind, extended: ExtendedRtpCapabilities) =>
  sendingParameters(kind, extended, 'localParameters');

/**
 * Returns the parameters for the SDP answer to that offer: the SFU's codecs, and only one kind of congestion control.
 */
export function getSendingRemoteRtpParameters(
  kind: MediaKind,
  extended: ExtendedRtpCapabilities,
): RtpParameters {
  // Only the codec parameters are the SFU's. The payload types remain the browser's, because the
  // answer uses the numbers of the offer.
  const parameters = sendingParameters(kind, extended, 'remoteParameters');
  const has = (uri: string) => parameters.headerExtensions.some((extension) => extension.uri === uri);
  // Transport-wide feedback comes first, then REMB; each needs its header extension. With only
  // abs-send-time, "transport-cc" is removed and "goog-remb" stays; with neither extension, both
  // go.
  const unused = has(TRANSPORT_CC)
    ? ['goog-remb']
    : has(ABS_SEND_TIME)
      ? ['transport-cc']
      : ['transport-cc', 'goog-remb'];
  return {
    ...parameters,
    codecs: parameters.codecs.map((codec) => ({
      ...codec,
      rtcpFeedback: codec.rtcpFeedback.filter(({ type }) => !unused.includes(type)),
    })),
  };
}

/**
 * `side` chooses the codec parameters and nothing else. Retransmission codecs come directly after
 * their media codec, which `reduceCodecs` relies on.
 */
function sendingParameters(
  kind: MediaKind,
  { codecs, headerExtensions }: ExtendedRtpCapabilities,
  side: 'localParameters' | 'remoteParameters',
): RtpParameters {
  // `SendHandler` adds the mid, the encodings and the cname from the offer.
  return {
    codecs: codecs
      .filter((codec) => codec.kind === kind)
      .flatMap((codec): RtpCodecParameters[] => {
        const { mimeType, localPayloadType, localRtxPayloadType, clockRate, channels, rtcpFeedback } = codec;
        const parameters = codec[side];
        const media = {
          mimeType,
          payloadType: localPayloadType,
          clockRate,
          channels,
          parameters,
          rtcpFeedback,
        };
        if (!localRtxPayloadType) return [media];
        return [media, { ...rtxOf(codec, localPayloadType), payloadType: localRtxPayloadType }];
      }),
    headerExtensions: headerExtensions
      .filter(
        ({ kind: extensionKind, direction }) =>
          extensionKind === kind && (direction === 'sendrecv' || direction === 'sendonly'),
      )
      .map(({ uri, sendId, encrypt }) => ({ uri, id: sendId, encrypt, parameters: {} })),
    encodings: [],
    rtcp: { cname: '', reducedSize: true },
  };
}

/** Returns the requested codec, or else the first one, together with its retransmission codec. */
export function reduceCodecs(codecs: RtpCodecParameters[], requested?: RtpCodecCapability) {
  // Compares without the profile, so a request for H.264 also accepts another profile. An unknown
  // codec gives -1, and like an empty list it ends in the error below.
  const at = requested ? codecs.findIndex((codec) => matchCodecs(codec, requested)) : 0;
  const [codec, next] = at < 0 ? [] : codecs.slice(at);
  if (!codec) throw new Error('no matching codec found');
  return next && isRtxCodec(next) ? [codec, next] : [codec];
}

/** Returns the parameters of a stream on which the SFU sends padding to estimate the available bandwidth. */
export const generateProbatorRtpParameters = ({
  codecs,
  headerExtensions,
}: RtpParameters): RtpParameters => ({
  mid: 'probator',
  codecs: codecs.slice(0, 1).map((codec) => ({ ...codec, payloadType: 127 })),
  headerExtensions,
  encodings: [{ ssrc: 1234, active: true }],
  rtcp: { cname: 'probator', reducedSize: true },
});
