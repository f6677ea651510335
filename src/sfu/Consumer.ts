import { Closable } from './Closable';
import type { MediaKind, RtpParameters } from './records/rtp';

/** What the SFU says of a stream that it is ready to send ("newConsumer"). */
export interface Offered {
  id: string;
  producerId: string;
  peerId: string;
  kind: MediaKind;
  rtpParameters: RtpParameters;
  /** A key `share` marks a shared screen. */
  appData: Record<string, unknown>;
}

/** One remote track that this device receives. */
export class Consumer extends Closable {
  readonly id;
  readonly peerId;
  readonly appData;
  readonly track;

  constructor(
    { id, peerId, appData }: Offered,
    private receiver: RTCRtpReceiver,
    private stopReceiving: () => void,
    abortSignal: AbortSignal,
  ) {
    super(abortSignal);
    this.id = id;
    this.peerId = peerId;
    this.appData = appData;
    this.track = receiver.track;
  }

  async getStats() {
    if (this.closed) throw new Error('Closed');
    return this.receiver.getStats();
  }

  protected release() {
    this.track.stop();
    this.stopReceiving();
  }
}
