import type { RtpCodecParameters } from './records/rtp';
import type { ProducerCodecOptions } from './records/transport';

const OPUS = /^audio\/opus$/i;
const VIDEO = /^video\/(vp8|vp9|h264|h265)$/i;

/** Each option as a format parameter: what the SFU is told that it gets, and what the local engine is asked to send. */
const OPTIONS: [keyof ProducerCodecOptions, codecs: RegExp, told: string | undefined, asked: string][] = [
  ['opusStereo', OPUS, 'sprop-stereo', 'stereo'],
  ['opusFec', OPUS, 'useinbandfec', 'useinbandfec'],
  ['opusDtx', OPUS, 'usedtx', 'usedtx'],
  ['videoGoogleStartBitrate', VIDEO, undefined, 'x-google-start-bitrate'],
  ['videoGoogleMinBitrate', VIDEO, undefined, 'x-google-min-bitrate'],
];

const applied =
  (side: 'told' | 'asked') =>
  (codecs: RtpCodecParameters[], options: ProducerCodecOptions = {}): RtpCodecParameters[] =>
    codecs.map((codec) => {
      const parameters = { ...codec.parameters };
      for (const [option, its, told, asked] of OPTIONS) {
        const key = side === 'told' ? told : asked;
        const value = options[option];
        if (key && value !== undefined && its.test(codec.mimeType)) parameters[key] = Number(value);
      }
      return { ...codec, parameters };
    });

/** The codecs as the SFU is told of them, and as it answers them to the local engine. */
export const offeredCodecs = applied('told');
export const answeredCodecs = applied('asked');
