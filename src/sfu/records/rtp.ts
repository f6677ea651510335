import * as v from 'valibot';
import { anyMap, integer, optional, text } from './fields';

/**
 * The SFU's JSON records about media. `v.parse(RtpParameters, json)` throws if a field is missing or has another type.
 * The `write` functions of this module return the format that the SFU expects: all keys are present, with `null` for a
 * missing value.
 */

export const MediaKind = v.picklist(['audio', 'video']);
export type MediaKind = v.InferOutput<typeof MediaKind>;

export const RtpHeaderDirection = v.picklist(['sendrecv', 'sendonly', 'recvonly', 'inactive']);
export type RtpHeaderDirection = v.InferOutput<typeof RtpHeaderDirection>;

const Priority = v.picklist(['very-low', 'low', 'medium', 'high']);

export const RtcpFeedback = v.object({ type: text, parameter: v.nullish(text, '') });
export type RtcpFeedback = v.InferOutput<typeof RtcpFeedback>;

export const RtpCodecCapability = v.object({
  kind: MediaKind,
  mimeType: text,
  preferredPayloadType: optional(integer),
  clockRate: integer,
  channels: optional(integer),
  parameters: anyMap,
  rtcpFeedback: v.array(RtcpFeedback),
});
export type RtpCodecCapability = v.InferOutput<typeof RtpCodecCapability>;

export const RtpHeaderExtension = v.object({
  kind: MediaKind,
  uri: optional(text),
  preferredId: optional(integer),
  preferredEncrypt: optional(v.boolean()),
  direction: RtpHeaderDirection,
});
export type RtpHeaderExtension = v.InferOutput<typeof RtpHeaderExtension>;

/** The codecs and header extensions that the SFU or the browser supports. */
export const RtpCapabilities = v.object({
  codecs: v.array(RtpCodecCapability),
  headerExtensions: v.array(RtpHeaderExtension),
  fecMechanisms: v.nullish(v.array(text), []),
});
export type RtpCapabilities = v.InferOutput<typeof RtpCapabilities>;

export const RtpCodecParameters = v.object({
  mimeType: text,
  payloadType: integer,
  clockRate: integer,
  channels: optional(integer),
  parameters: anyMap,
  rtcpFeedback: v.nullish(v.array(RtcpFeedback), []),
});
export type RtpCodecParameters = v.InferOutput<typeof RtpCodecParameters>;

export const RtpHeaderExtensionParameters = v.object({
  uri: optional(text),
  id: optional(integer),
  encrypt: optional(v.boolean()),
  parameters: anyMap,
});
export type RtpHeaderExtensionParameters = v.InferOutput<typeof RtpHeaderExtensionParameters>;

/** One encoding of a stream: a simulcast layer, or the only one. */
export const RtpEncodingParameters = v.object({
  rid: optional(text),
  active: v.nullish(v.boolean(), true),
  maxBitrate: optional(integer),
  maxFramerate: optional(integer),
  minBitrate: optional(integer),
  numTemporalLayers: optional(integer),
  scaleResolutionDownBy: optional(v.number()),
  ssrc: optional(integer),
  codecPayloadType: optional(integer),
  rtx: optional(v.object({ ssrc: optional(integer) })),
  dtx: optional(v.boolean()),
  scalabilityMode: optional(text),
  adaptivePtime: optional(v.boolean()),
  priority: optional(Priority),
  networkPriority: optional(Priority),
});
export type RtpEncodingParameters = v.InferOutput<typeof RtpEncodingParameters>;

export const RtcpParameters = v.object({
  cname: text,
  reducedSize: v.boolean(),
  mux: optional(v.boolean()),
});
export type RtcpParameters = v.InferOutput<typeof RtcpParameters>;

/** The parameters of one stream, sent or received. */
export const RtpParameters = v.object({
  mid: optional(text),
  codecs: v.array(RtpCodecParameters),
  headerExtensions: v.array(RtpHeaderExtensionParameters),
  encodings: v.array(RtpEncodingParameters),
  rtcp: RtcpParameters,
});
export type RtpParameters = v.InferOutput<typeof RtpParameters>;

/** Contains only the codecs, because the SFU needs nothing else. */
export const writeRtpCapabilities = ({ codecs }: RtpCapabilities) => ({
  codecs: codecs.map((codec) => ({
    kind: codec.kind,
    mimeType: codec.mimeType,
    preferredPayloadType: codec.preferredPayloadType ?? null,
    clockRate: codec.clockRate,
    channels: codec.channels ?? null,
    parameters: codec.parameters,
    rtcpFeedback: codec.rtcpFeedback,
  })),
});

export const writeRtpParameters = ({ mid, codecs, headerExtensions, encodings, rtcp }: RtpParameters) => ({
  mid: mid ?? null,
  codecs: codecs.map((codec) => ({
    mimeType: codec.mimeType,
    payloadType: codec.payloadType,
    clockRate: codec.clockRate,
    channels: codec.channels ?? null,
    parameters: codec.parameters,
    rtcpFeedback: codec.rtcpFeedback,
  })),
  headerExtensions: headerExtensions.map((extension) => ({
    uri: extension.uri ?? null,
    id: extension.id ?? null,
    encrypt: extension.encrypt ?? null,
    parameters: extension.parameters,
  })),
  encodings,
  rtcp: { cname: rtcp.cname, reducedSize: rtcp.reducedSize, mux: rtcp.mux ?? null },
});

/**
 * Returns the numbers of layers in a scalability mode. Example: 3 and 3 for "S3T3" and "L3T3_KEY". The default is 1 and
 * 1.
 */
export function scalabilityLayers(mode = '') {
  const [, spatial = 1, temporal = 1] = /^[LS]([1-9]\d?)T([1-9]\d?)/.exec(mode) ?? [];
  return { spatial: Number(spatial), temporal: Number(temporal) };
}
