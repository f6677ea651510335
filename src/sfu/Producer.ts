import type { ReadonlySignal } from '@preact/signals';
import type { RtpEncodingParameters, RtpParameters } from './records/rtp';

export type ProducerSource = 'mic' | 'webcam' | 'screen';

/** One local track that the SFU receives. Telling the SFU of a pause or an end is up to who made it. */
export declare class Producer {
  readonly id: string;
  /** What is sent now: another one after a switch of cameras. */
  readonly track: ReadonlySignal<MediaStreamTrack>;
  readonly rtpParameters: RtpParameters;
  readonly source: ProducerSource;
  readonly appData: object;
  readonly paused: ReadonlySignal<boolean>;
  /** Ends when the producer is closed, by itself or with its transport. */
  readonly signal: AbortSignal;
  pause(): void;
  resume(): void;
  replaceTrack(track: MediaStreamTrack): Promise<void>;
  setRtpEncodingParameters(change: Partial<RtpEncodingParameters>): Promise<void>;
  getStats(): Promise<RTCStatsReport>;
  /** Stops the track and then the sending. */
  close(): void;
}
