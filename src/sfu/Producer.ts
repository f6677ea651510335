import { type ReadonlySignal, signal } from '@preact/signals';
import { Closable } from './Closable';
import { changeEncodings, type EncodingWish } from './handler/encodings';

export type ProducerSource = 'mic' | 'webcam' | 'screen';

interface Sent {
  id: string;
  source: ProducerSource;
  appData: object;
  track: MediaStreamTrack;
  sender: RTCRtpSender;
  stopSending: () => void;
}

/** One local track that the SFU receives, and owns it. Telling the SFU of a pause or an end is up to who made it. */
export class Producer extends Closable {
  readonly id: string;
  readonly source: ProducerSource;
  readonly appData: object;
  readonly #track;
  readonly #paused;

  constructor(
    private sent: Sent,
    abortSignal: AbortSignal,
  ) {
    super(abortSignal);
    this.id = sent.id;
    this.source = sent.source;
    this.appData = sent.appData;
    this.#track = signal(sent.track);
    this.#paused = signal(!sent.track.enabled);
  }

  /** What is sent now: another one after a switch of cameras. */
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

  /** Sends this track from now on and stops the last. */
  async replaceTrack(track: MediaStreamTrack) {
    track.enabled = !this.#paused.value;
    await this.sent.sender.replaceTrack(this.closed ? null : track);
    if (this.closed) {
      track.stop();
      throw new Error('closed');
    }
    this.#track.value.stop();
    this.#track.value = track;
  }

  async setRtpEncodingParameters(wish: EncodingWish) {
    this.#assertOpen();
    await changeEncodings(this.sent.sender, wish);
  }

  async getStats() {
    this.#assertOpen();
    return this.sent.sender.getStats();
  }

  #assertOpen() {
    if (this.closed) throw new Error('closed');
  }

  protected release() {
    this.#track.value.stop();
    this.sent.stopSending();
  }
}
