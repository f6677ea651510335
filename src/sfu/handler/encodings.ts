import type { MediaDescription } from 'sdp-transform';
import { type RtpEncodingParameters, scalabilityLayers } from '../records/rtp';
import { getRtpEncodings } from '../sdp/local';

/** What one encoding is asked to be, at the start or later; what isn't named stays. */
export type EncodingWish = Partial<RtpEncodingParameters>;

const FOR_ENGINE = ['rid', 'active', 'maxBitrate', 'maxFramerate', 'scaleResolutionDownBy'] as const;

/**
 * The same for the browser. It sends all layers on one source, where the SFU speaks of a source for each ("S3T3"),
 * and refuses modes that only the SFU knows ("S1T3_KEY").
 */
export function forEngine(wish: EncodingWish): RTCRtpEncodingParameters {
  const encoding = Object.fromEntries(
    FOR_ENGINE.filter((key) => wish[key] !== undefined).map((key) => [key, wish[key]]),
  );
  if (!wish.scalabilityMode) return encoding;
  const { spatial, temporal } = scalabilityLayers(wish.scalabilityMode);
  return { ...encoding, scalabilityMode: `L${spatial}T${temporal}${spatial > 1 ? '_KEY' : ''}` } as object;
}

/** How many layers the engine has to be told of in its offer: engines before Chromium 111 pass over `scalabilityMode`. */
export function unknownLayers(sender: RTCRtpSender, wishes: EncodingWish[], mimeType: string) {
  const [known] = sender.getParameters().encodings as Partial<RtpEncodingParameters>[];
  if (known?.scalabilityMode || wishes.length !== 1 || !/^video\/vp9$/i.test(mimeType)) return 1;
  return scalabilityLayers(wishes[0]!.scalabilityMode).spatial;
}

export async function changeEncodings(sender: RTCRtpSender, wish: EncodingWish) {
  const parameters = sender.getParameters();
  for (const encoding of parameters.encodings) Object.assign(encoding, forEngine(wish));
  await sender.setParameters(parameters);
}

/** What the SFU is told of the encodings in a section of the local offer. */
export function sentEncodings(section: MediaDescription, wishes: EncodingWish[], mimeType: string) {
  if (wishes.length < 2) return getRtpEncodings(section).map((found) => ({ ...found, ...wishes[0] }));
  const mode = /^video\/(vp8|h264)$/i.test(mimeType) && { scalabilityMode: 'S1T3' };
  return wishes.map((wish): RtpEncodingParameters => ({ active: true, ...wish, ...mode }));
}
