import type {
  MediaKind,
  RtpCapabilities,
  RtpCodecCapability,
  RtpCodecParameters,
  RtpHeaderExtension,
  RtpHeaderExtensionParameters,
  RtpParameters,
} from './records/rtp';
import type { SctpStreamParameters } from './records/transport';

/** These functions return the record with default values, or throw an error that names the invalid field. */

type Parameters = Record<string, unknown>;

export const validateRtpCapabilities = (capabilities: RtpCapabilities): RtpCapabilities => ({
  codecs: capabilities.codecs.map(validateCodecCapability),
  headerExtensions: capabilities.headerExtensions.map(validateHeaderExtension),
  fecMechanisms: capabilities.fecMechanisms,
});

function validateCodecCapability(codec: RtpCodecCapability): RtpCodecCapability {
  if (!codec.mimeType) throw new Error('missing codec.mimeType');
  const kind = kindOf(codec.mimeType);
  const parameters = validateParameters(codec.parameters, {
    invalid: (key, value) => `invalid codec parameter [key:${key}s, value:${value}`,
    apt: 'invalid codec apt parameter',
  });
  return { ...codec, kind, parameters, ...validateShared(codec, kind) };
}

function validateCodecParameters(codec: RtpCodecParameters): RtpCodecParameters {
  const parameters = validateParameters(codec.parameters, {
    invalid: (key, value) => `invalid codec parameter [key:${key}s, value:${value}]`,
    apt: 'invalid codec apt parameter',
  });
  return { ...codec, parameters, ...validateShared(codec, kindOf(codec.mimeType)) };
}

function validateShared(
  { channels, rtcpFeedback }: RtpCodecCapability | RtpCodecParameters,
  kind: MediaKind,
) {
  if (rtcpFeedback.some(({ type }) => !type)) throw new Error('missing fb.type');
  return { channels: kind === 'audio' ? (channels ?? 1) : undefined };
}

function kindOf(mimeType: string): MediaKind {
  const kind = /^(audio|video)\/./.exec(mimeType)?.[1];
  if (!kind) throw new Error('invalid codec.mimeType');
  return kind as MediaKind;
}

function validateParameters(
  parameters: Parameters,
  messages: { invalid: (key: string, value: unknown) => string; apt?: string },
): Parameters {
  return Object.fromEntries(
    Object.entries(parameters).map(([key, given]) => {
      const value = given ?? '';
      if (typeof value !== 'string' && !Number.isInteger(value))
        throw new Error(messages.invalid(key, value));
      if (messages.apt && key === 'apt' && typeof value === 'string') throw new Error(messages.apt);
      return [key, value];
    }),
  );
}

function validateHeaderExtension(extension: RtpHeaderExtension): RtpHeaderExtension {
  if (!extension.uri) throw new Error('missing ext.uri');
  if (extension.preferredId === undefined) throw new Error('missing ext.preferredId');
  return { ...extension, preferredEncrypt: extension.preferredEncrypt ?? false };
}

export const validateRtpParameters = (parameters: RtpParameters): RtpParameters => ({
  ...parameters,
  codecs: parameters.codecs.map(validateCodecParameters),
  headerExtensions: parameters.headerExtensions.map(validateHeaderExtensionParameters),
  encodings: parameters.encodings.map((encoding) => {
    if (encoding.rtx && encoding.rtx.ssrc === undefined) throw new Error('missing encoding.rtx.ssrc');
    return { ...encoding, dtx: encoding.dtx ?? false };
  }),
});

function validateHeaderExtensionParameters(
  extension: RtpHeaderExtensionParameters,
): RtpHeaderExtensionParameters {
  if (!extension.uri) throw new Error('missing ext.uri');
  if (extension.id === undefined) throw new Error('missing ext.id');
  const parameters = validateParameters(extension.parameters, {
    invalid: () => 'invalid header extension parameter',
  });
  return { ...extension, encrypt: extension.encrypt ?? false, parameters };
}

/** A data channel is ordered by default, unless the number of retransmissions is limited. */
export function validateSctpStreamParameters(parameters: SctpStreamParameters): SctpStreamParameters {
  const { ordered, maxRetransmits } = parameters;
  if (ordered && maxRetransmits !== undefined)
    throw new Error('cannot be ordered with maxPacketLifeTime or maxRetransmits');
  return { ...parameters, ordered: ordered ?? maxRetransmits === undefined };
}
