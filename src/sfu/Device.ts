import type { MediaKind, RtpCapabilities } from './records/rtp';
import type { SctpCapabilities, TransportDescription } from './records/transport';
import type { RecvTransport, SendTransport } from './Transport';

/** What this device can send to and receive from one SFU router. Create one for each room as early as possible. */
export declare class Device {
  /** Before it has loaded, everything else fails with "not loaded". */
  load(routerRtpCapabilities: RtpCapabilities): Promise<void>;
  canProduce(kind: MediaKind): boolean;
  /** What this device can receive. */
  get rtpCapabilities(): RtpCapabilities;
  get sctpCapabilities(): SctpCapabilities;
  /** Both take the SFU's answer to "createWebRtcTransport". */
  createSendTransport(description: TransportDescription): SendTransport;
  createRecvTransport(description: TransportDescription): RecvTransport;
}
