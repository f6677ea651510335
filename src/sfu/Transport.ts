import type { ReadonlySignal } from '@preact/signals';
import type { Consumer } from './Consumer';
import type { Producer, ProducerSource } from './Producer';
import type {
  MediaKind,
  RtpCodecCapability,
  RtpEncodingParameters,
  RtpParameters,
  writeRtpParameters,
} from './records/rtp';
import type { DtlsParameters, IceParameters, ProducerCodecOptions } from './records/transport';

export type ConnectionState = 'new' | 'connecting' | 'connected' | 'disconnected' | 'failed' | 'closed';

/** One WebRTC connection between this device and the SFU. Operations fail with short English texts, like "closed". */
declare class Transport {
  readonly id: string;
  /** How its ICE connection stands. */
  readonly connectionState: ReadonlySignal<ConnectionState>;
  /** How the whole connection stands, encryption included: what a reconnection goes by. */
  readonly peerConnectionState: ReadonlySignal<ConnectionState>;
  /** Ends when the transport is closed. */
  readonly signal: AbortSignal;
  /** Tells the SFU this side's DTLS parameters ("connectWebRtcTransport"); the first negotiation waits for it. */
  onConnect?: (dtlsParameters: DtlsParameters) => Promise<unknown>;
  restartIce(iceParameters: IceParameters): Promise<void>;
  close(): Promise<void>;
}

export interface ProduceRequest {
  kind: MediaKind;
  /** As the SFU takes them. */
  rtpParameters: ReturnType<typeof writeRtpParameters>;
  appData: object;
}

export interface ProduceOptions {
  track: MediaStreamTrack;
  source: ProducerSource;
  appData: object;
  encodings?: Partial<RtpEncodingParameters>[];
  codecOptions?: ProducerCodecOptions;
  /** Sends with this codec and no other. */
  codec?: RtpCodecCapability;
}

export declare class SendTransport extends Transport {
  /** Asks the SFU to create the producer ("produce") and answers its id. */
  onProduce?: (request: ProduceRequest) => Promise<string>;
  /** A failure stops the track. */
  produce(options: ProduceOptions): Promise<Producer>;
}

export interface ConsumeOptions {
  id: string;
  producerId: string;
  peerId: string;
  kind: MediaKind;
  rtpParameters: RtpParameters;
  appData: Record<string, unknown>;
}

export declare class RecvTransport extends Transport {
  /** All consumers that wait are received at once; one that is refused fails alone. */
  consume(options: ConsumeOptions): Promise<Consumer>;
}
