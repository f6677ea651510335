import { clock } from '../../../src/core/clock';

/** Counts the packets of a stream, and measures its bitrate. */
export class Flow {
  packets = 0;
  #bytes = 0;
  #since = { at: clock.elapsed(), bytes: 0 };
  #bitrate = 0;

  count(bytes: number) {
    this.packets++;
    this.#bytes += bytes;
  }

  /** Called once per second. */
  measure() {
    const at = clock.elapsed();
    const seconds = (at - this.#since.at) / 1000;
    this.#bitrate = Math.round(((this.#bytes - this.#since.bytes) * 8) / seconds);
    this.#since = { at, bytes: this.#bytes };
  }

  stats() {
    return { type: 'inbound-rtp', bitrate: this.#bitrate, packetCount: this.packets };
  }
}
