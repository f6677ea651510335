import type { RtpParameters } from './records/rtp';

/** One remote track that this device receives. */
export declare class Consumer {
  readonly id: string;
  readonly producerId: string;
  readonly peerId: string;
  /** A key `share` marks a shared screen. */
  readonly appData: Record<string, unknown>;
  readonly track: MediaStreamTrack;
  readonly rtpParameters: RtpParameters;
  /** Ends when the consumer is closed, by itself or with its transport. */
  readonly signal: AbortSignal;
  getStats(): Promise<RTCStatsReport>;
  close(): void;
}
