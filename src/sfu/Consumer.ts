import { clock } from '../core/clock';
import { Closable } from './Closable';
import type { MediaKind, RtpParameters } from './records/rtp';

/** A stream that the SFU offers with "newConsumer". */
export interface OfferedStream {
  id: string;
  producerId: string;
  peerId: string;
  kind: MediaKind;
  rtpParameters: RtpParameters;
  /** Contains the key `share` if the stream is a share. */
  appData: Record<string, unknown>;
}

/** A remote track that the client receives. */
export class Consumer extends Closable {
  readonly id;
  readonly peerId;
  readonly appData;
  readonly track;
  readonly createdAt = clock.elapsed();
  #hasReceivedMedia = false;

  constructor(
    { id, peerId, appData }: OfferedStream,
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

  /**
   * Whether anything has arrived so far. `track.muted` doesn't tell that: browsers also mute a shared screen that doesn't
   * change, and Chromium 91 never mutes audio.
   */
  async hasReceivedMedia() {
    if (this.#hasReceivedMedia) return true;
    const stats: { type: string; bytesReceived?: number }[] = [...(await this.receiver.getStats()).values()];
    this.#hasReceivedMedia = stats.some(
      ({ type, bytesReceived = 0 }) => type === 'inbound-rtp' && bytesReceived > 0,
    );
    return this.#hasReceivedMedia;
  }

  protected release() {
    this.track.stop();
    this.stopReceiving();
  }
}
