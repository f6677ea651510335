import { type ReadonlySignal, signal } from '@preact/signals';
import { Closable } from './Closable';
import { changeEncodings, type EncodingOptions } from './handler/encodings';

export type ProducerSource = 'mic' | 'webcam' | 'screen';

interface ProducerOptions {
  id: string;
  source: ProducerSource;
  appData: object;
  track: MediaStreamTrack;
  sender: RTCRtpSender;
  stopSending: () => void;
}

/**
 * A local track that is sent to the SFU. It stops the track when it closes. The caller has to tell the SFU when a
 * producer is paused, resumed or closed.
 */
export class Producer extends Closable {
  readonly id: string;
  readonly source: ProducerSource;
  readonly appData: object;
  readonly #track;
  readonly #paused;

  constructor(
    private options: ProducerOptions,
    abortSignal: AbortSignal,
  ) {
    super(abortSignal);
    this.id = options.id;
    this.source = options.source;
    this.appData = options.appData;
    this.#track = signal(options.track);
    this.#paused = signal(!options.track.enabled);
  }

  /** The track that is sent now. It changes when the user switches cameras. */
  get track(): ReadonlySignal<MediaStreamTrack> {
    return this.#track;
  }

  get paused(): ReadonlySignal<boolean> {
    return this.#paused;
  }

  pause = () => this.#enable(false);
  resume = () => this.#enable(true);

  #enable(enabled: boolean) {
    if (this.closed) return;
    this.#track.value.enabled = enabled;
    this.#paused.value = !enabled;
  }

  /** Sends this track instead of the previous one, which is stopped. */
  async replaceTrack(track: MediaStreamTrack) {
    track.enabled = !this.#paused.value;
    await this.options.sender.replaceTrack(this.closed ? null : track);
    if (this.closed) {
      track.stop();
      throw new Error('closed');
    }
    this.#track.value.stop();
    this.#track.value = track;
  }

  async setRtpEncodingParameters(changes: EncodingOptions) {
    this.#assertOpen();
    await changeEncodings(this.options.sender, changes);
  }

  async getStats() {
    this.#assertOpen();
    return this.options.sender.getStats();
  }

  #assertOpen() {
    if (this.closed) throw new Error('closed');
  }

  protected release() {
    this.#track.value.stop();
    this.options.stopSending();
  }
}
