import type { MediaDescription } from 'sdp-transform';
import { type RtpEncodingParameters, scalabilityLayers } from '../records/rtp';
import { getRtpEncodings } from '../sdp/local';

/** The settings of an encoding. When they are changed later, missing ones stay as they are. */
export type EncodingOptions = Partial<RtpEncodingParameters>;

const BROWSER_KEYS = ['rid', 'active', 'maxBitrate', 'maxFramerate', 'scaleResolutionDownBy'] as const;

/**
 * Converts the settings for the browser. It rejects some scalability modes that the SFU uses, such as "S1T3_KEY". Modes
 * with "L" send all layers with one SSRC, so that the SFU can forward each of them.
 */
export function toBrowserEncoding(options: EncodingOptions): RTCRtpEncodingParameters {
  const encoding = Object.fromEntries(
    BROWSER_KEYS.filter((key) => options[key] !== undefined).map((key) => [key, options[key]]),
  );
  if (!options.scalabilityMode) return encoding;
  const { spatial, temporal } = scalabilityLayers(options.scalabilityMode);
  return { ...encoding, scalabilityMode: `L${spatial}T${temporal}${spatial > 1 ? '_KEY' : ''}` } as object;
}

/**
 * Returns how many layers the SDP offer has to contain. Chromium before version 111 ignores `scalabilityMode`, and
 * reads the number of layers from the offer.
 */
export function layersInOffer(sender: RTCRtpSender, options: EncodingOptions[], mimeType: string) {
  const [applied] = sender.getParameters().encodings as Partial<RtpEncodingParameters>[];
  if (applied?.scalabilityMode || options.length !== 1 || !/^video\/vp9$/i.test(mimeType)) return 1;
  return scalabilityLayers(options[0]!.scalabilityMode).spatial;
}

export async function changeEncodings(sender: RTCRtpSender, changes: EncodingOptions) {
  const parameters = sender.getParameters();
  for (const encoding of parameters.encodings) Object.assign(encoding, toBrowserEncoding(changes));
  await sender.setParameters(parameters);
}

/** Returns the encodings for the "produce" request, from a section of the browser's offer. */
export function sentEncodings(section: MediaDescription, options: EncodingOptions[], mimeType: string) {
  if (options.length < 2) return getRtpEncodings(section).map((found) => ({ ...found, ...options[0] }));
  const mode = /^video\/(vp8|h264)$/i.test(mimeType) && { scalabilityMode: 'S1T3' };
  return options.map((one): RtpEncodingParameters => ({ active: true, ...one, ...mode }));
}
