import type { MediaKind, RtpCapabilities, RtpParameters } from '../../src/sfu/records/rtp';
import type { ConsumerOptions } from './relay/Consumer';
import type { ProducerOptions } from './relay/Producer';

const MID = 'urn:ietf:params:rtp-hdrext:sdes:mid';
const AUDIO_LEVEL = 'urn:ietf:params:rtp-hdrext:ssrc-audio-level';

const extension = (kind: MediaKind, preferredId: number, uri: string) =>
  ({ kind, uri, preferredId, preferredEncrypt: false, direction: 'sendrecv' }) as const;

/** The codecs that the relay forwards: Opus, and VP9 with retransmission. */
export const routerRtpCapabilities: RtpCapabilities = {
  codecs: [
    {
      kind: 'audio',
      mimeType: 'audio/opus',
      preferredPayloadType: 100,
      clockRate: 48000,
      channels: 2,
      parameters: {},
      rtcpFeedback: [],
    },
    {
      kind: 'video',
      mimeType: 'video/VP9',
      preferredPayloadType: 101,
      clockRate: 90000,
      parameters: { 'profile-id': 0 },
      rtcpFeedback: [
        { type: 'nack', parameter: '' },
        { type: 'nack', parameter: 'pli' },
      ],
    },
    {
      kind: 'video',
      mimeType: 'video/rtx',
      preferredPayloadType: 102,
      clockRate: 90000,
      parameters: { apt: 101 },
      rtcpFeedback: [],
    },
  ],
  headerExtensions: [
    extension('audio', 1, MID),
    extension('video', 1, MID),
    extension('audio', 10, AUDIO_LEVEL),
  ],
  fecMechanisms: [],
};

const isSsrc = (number: number) => number > 0 && number <= 0xffffffff;

/** Returns how the relay recognises the packets of a producer, or `undefined` if the parameters are invalid. */
export function producerOptions(kind: MediaKind, rtp: RtpParameters): ProducerOptions | undefined {
  const { ssrc, rtx } = rtp.encodings[0] ?? {};
  const codec = routerRtpCapabilities.codecs.find((one) => one.kind === kind);
  if (!codec || !ssrc || ![ssrc, rtx?.ssrc ?? ssrc].every(isSsrc)) return undefined;
  const levelExtension = rtp.headerExtensions.find(({ uri }) => uri === AUDIO_LEVEL)?.id;
  return { kind, clockRate: codec.clockRate, ssrc, rtxSsrc: rtx?.ssrc, levelExtension };
}

/** Returns the parameters of a forwarded stream: for "newConsumer", and for the relay. */
export function consumerParameters(kind: MediaKind, mid: string, ssrc: number, cname: string, layer: number) {
  const codecs = routerRtpCapabilities.codecs.filter((codec) => codec.kind === kind);
  const [payloadType = 0, rtxPayloadType] = codecs.map(({ preferredPayloadType }) => preferredPayloadType);
  const rtx = rtxPayloadType ? { ssrc: ssrc + 1, payloadType: rtxPayloadType } : undefined;
  const rtpParameters = {
    mid,
    codecs: codecs.map(({ kind: _, preferredPayloadType, ...codec }) => ({
      ...codec,
      payloadType: preferredPayloadType!,
    })),
    headerExtensions: [],
    encodings: [{ active: true, ssrc, rtx: rtx && { ssrc: rtx.ssrc } }],
    rtcp: { cname, reducedSize: true, mux: true },
  } satisfies RtpParameters;
  const options: ConsumerOptions = { ssrc, payloadType, rtx, layer };
  return { rtpParameters, options };
}
