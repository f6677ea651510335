import { lazily } from '../core/lazily';
import { validateRtpCapabilities } from './checks';
import { CONFIGURATION } from './handler/Handler';
import * as ortc from './ortc';
import { RecvTransport } from './RecvTransport';
import type { MediaKind, RtpCapabilities } from './records/rtp';
import type { SctpCapabilities, TransportDescription } from './records/transport';
import { SendTransport } from './SendTransport';
import { extractRtpCapabilities, parseSdp } from './sdp/local';

/** Reads the codecs and header extensions of the browser from an SDP offer that isn't sent. */
const getNativeRtpCapabilities = lazily(async (): Promise<RtpCapabilities> => {
  const connection = new RTCPeerConnection(CONFIGURATION);
  try {
    connection.addTransceiver('audio');
    connection.addTransceiver('video');
    const offer = await connection.createOffer();
    const capabilities = extractRtpCapabilities(parseSdp(offer.sdp!));
    for (const { mimeType, rtcpFeedback } of capabilities.codecs) {
      /** The browser resends lost audio packets on request, but doesn't list that in its SDP. */
      if (mimeType === 'audio/opus') rtcpFeedback.push({ type: 'nack', parameter: '' });
    }
    return capabilities;
  } finally {
    connection.close();
  }
});
/** The first peer connection takes a browser much longer than later ones, so it is created before the user joins. */
void getNativeRtpCapabilities().catch(() => {});

/** The codecs that both the browser and the SFU support. Creates the transports. */
export class Device {
  readonly sctpCapabilities: SctpCapabilities = { numStreams: { OS: 1024, MIS: 1024 } };
  #extended?: ortc.ExtendedRtpCapabilities;

  /** Until this has finished, all other methods throw "not loaded". */
  async load(routerRtpCapabilities: RtpCapabilities) {
    if (this.#extended) throw new Error('already loaded');
    const router = validateRtpCapabilities(routerRtpCapabilities);
    const native = validateRtpCapabilities(await getNativeRtpCapabilities());
    this.#extended = ortc.getExtendedRtpCapabilities(native, router);
  }

  canProduce = (kind: MediaKind) => ortc.canSend(kind, this.#loaded);

  /** What the client can receive, for the join request. */
  get rtpCapabilities(): RtpCapabilities {
    return ortc.getRecvRtpCapabilities(this.#loaded);
  }

  /** Creates the transport for sending from the SFU's response to "createWebRtcTransport". */
  createSendTransport = (description: TransportDescription) => new SendTransport(description, this.#loaded);
  /** Creates the transport for receiving from the SFU's response to "createWebRtcTransport". */
  createRecvTransport = (description: TransportDescription) => new RecvTransport(description, this.#loaded);

  get #loaded() {
    if (!this.#extended) throw new Error('not loaded');
    return this.#extended;
  }
}
