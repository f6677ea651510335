import type { RtpCodecParameters } from './records/rtp';
import type { ProducerCodecOptions } from './records/transport';

const OPUS = /^audio\/opus$/i;
const VIDEO = /^video\/(vp8|vp9|h264|h265)$/i;

/**
 * The codec parameter of each option, in the parameters that the SFU gets (`offered`), and in the SDP answer that makes
 * the browser use the option (`answered`).
 */
const OPTIONS: [keyof ProducerCodecOptions, codecs: RegExp, offered: string | undefined, answered: string][] =
  [
    ['opusStereo', OPUS, 'sprop-stereo', 'stereo'],
    ['opusFec', OPUS, 'useinbandfec', 'useinbandfec'],
    ['opusDtx', OPUS, 'usedtx', 'usedtx'],
    ['videoGoogleStartBitrate', VIDEO, undefined, 'x-google-start-bitrate'],
    ['videoGoogleMinBitrate', VIDEO, undefined, 'x-google-min-bitrate'],
  ];

const withOptions =
  (side: 'offered' | 'answered') =>
  (codecs: RtpCodecParameters[], options: ProducerCodecOptions = {}): RtpCodecParameters[] =>
    codecs.map((codec) => {
      const parameters = { ...codec.parameters };
      for (const [option, supportedBy, offered, answered] of OPTIONS) {
        const key = side === 'offered' ? offered : answered;
        const value = options[option];
        if (key && value !== undefined && supportedBy.test(codec.mimeType)) parameters[key] = Number(value);
      }
      return { ...codec, parameters };
    });

/** Adds the options to the codecs in the "produce" request. */
export const offeredCodecs = withOptions('offered');
/** Adds the options to the codecs in the SDP answer for the browser. */
export const answeredCodecs = withOptions('answered');
