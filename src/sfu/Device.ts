import { lazily } from '../core/lazily';
import { validateRtpCapabilities } from './checks';
import { CONFIGURATION } from './handler/Handler';
import * as ortc from './ortc';
import { RecvTransport } from './RecvTransport';
import type { MediaKind, RtpCapabilities } from './records/rtp';
import type { SctpCapabilities, TransportDescription } from './records/transport';
import { SendTransport } from './SendTransport';
import { extractRtpCapabilities, parseSdp } from './sdp/local';

/** What the engine can do, which it says by way of an offer that nobody gets. */
const getNativeRtpCapabilities = lazily(async (): Promise<RtpCapabilities> => {
  const connection = new RTCPeerConnection(CONFIGURATION);
  try {
    connection.addTransceiver('audio');
    connection.addTransceiver('video');
    const offer = await connection.createOffer();
    const capabilities = extractRtpCapabilities(parseSdp(offer.sdp!));
    for (const { mimeType, rtcpFeedback } of capabilities.codecs) {
      /** The engine sends lost sound again if asked to, but does not say so. */
      if (mimeType === 'audio/opus') rtcpFeedback.push({ type: 'nack', parameter: '' });
    }
    return capabilities;
  } finally {
    connection.close();
  }
});
/** Its first connection costs a browser far more than the others: it is made before somebody waits for one. */
void getNativeRtpCapabilities().catch(() => {});

/** What this device can send to and receive from one SFU router. */
export class Device {
  readonly sctpCapabilities: SctpCapabilities = { numStreams: { OS: 1024, MIS: 1024 } };
  #extended?: ortc.ExtendedRtpCapabilities;

  /** Until it has loaded, everything else fails with "not loaded". */
  async load(routerRtpCapabilities: RtpCapabilities) {
    if (this.#extended) throw new Error('already loaded');
    const router = validateRtpCapabilities(routerRtpCapabilities);
    const native = validateRtpCapabilities(await getNativeRtpCapabilities());
    this.#extended = ortc.getExtendedRtpCapabilities(native, router);
  }

  canProduce = (kind: MediaKind) => ortc.canSend(kind, this.#loaded);

  /** What this device can receive. */
  get rtpCapabilities(): RtpCapabilities {
    return ortc.getRecvRtpCapabilities(this.#loaded);
  }

  /** Both take the SFU's answer to "createWebRtcTransport". */
  createSendTransport = (description: TransportDescription) => new SendTransport(description, this.#loaded);
  createRecvTransport = (description: TransportDescription) => new RecvTransport(description, this.#loaded);

  get #loaded() {
    if (!this.#extended) throw new Error('not loaded');
    return this.#extended;
  }
}
