import { computed, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { queue } from '../core/queue';
import { ok, type Result } from '../core/result';
import type { Producer } from '../sfu/Producer';
import { offStatus, type ProducerAppData } from './protocol';
import type { SignalClient } from './SignalClient';
import { NO_RESPONSE, type SignalFailure } from './SignalSocket';
import { RECONNECT_TIMEOUT_MS, waitFor } from './waitFor';

/** The delay between retries doubles up to this time. */
export const MAX_RETRY_DELAY_MS = 30_000;
/** After so many rejections, the SFU probably doesn't know the producer any more. */
const MAX_REJECTIONS = 12;
/** A report that the SFU doesn't respond to holds up the next request for this time. */
const MAX_REPORT_MS = 5000;
/** How long requests wait for a reconnect. The engine gives up earlier. */
export const MAX_OUTAGE_MS = 1.5 * RECONNECT_TIMEOUT_MS;

/**
 * One of the three sources that a member can send: its producer, whether the user wants it on, and reports to the SFU.
 */
export class ProducerSlot {
  readonly producer = signal<Producer | undefined>(undefined);
  readonly isOn = computed(() => this.producer.value?.paused.value === false);
  /** Opens devices one after the other, so that the camera is never captured twice. */
  readonly captureQueue = queue();
  /** Sends requests to the SFU one after the other. Each of them describes the state at the time it is sent. */
  readonly signalQueue = queue();
  /** The SFU was told that this source is on, and not since then that it is off. */
  isAnnounced = false;
  readonly #wanted = signal<AbortController | undefined>(undefined);
  /** The user wants it on. It is on, or still being opened. */
  readonly isWanted = computed(() => this.#wanted.value !== undefined);

  /** Returns a signal that is aborted when the user switches the source off. */
  switchOn(): AbortSignal {
    const wanted = this.#wanted.peek() ?? new AbortController();
    this.#wanted.value = wanted;
    return wanted.signal;
  }

  switchOff() {
    const wanted = this.#wanted.peek();
    this.#wanted.value = undefined;
    wanted?.abort();
  }

  /** Cancels everything that still runs for a lost device. Returns the signal for opening it again. */
  restart(): AbortSignal {
    const previous = this.#wanted.peek();
    this.#wanted.value = new AbortController();
    previous?.abort();
    return this.switchOn();
  }

  /** Closes the producer. In contrast to one that was lost, it isn't opened again. */
  close() {
    const producer = this.producer.peek();
    this.producer.value = undefined;
    producer?.close();
  }

  /**
   * Tells the SFU that a producer is paused or closed. Retries until the SFU accepts that, the source is on again, or
   * the SFU doesn't know the producer any more.
   */
  async reportOff(producer: Producer, signalClient: SignalClient, membership: AbortSignal) {
    let delay = 500;
    for (let rejections = 0; rejections < MAX_REJECTIONS && !membership.aborted; ) {
      const { reporting } = await this.signalQueue(async () => {
        const reporting = this.#reportOffOnce(producer, signalClient);
        await Promise.race([reporting, clock.sleep(MAX_REPORT_MS, membership)]);
        // in an object, because the queue would wait for a promise
        return { reporting };
      });
      const response = await reporting;
      if (response.ok && !response.value.status) return;
      if (response.ok || response.error.code !== NO_RESPONSE) {
        rejections++;
        delay = Math.min(2 * delay, MAX_RETRY_DELAY_MS);
      }
      // if the user switches the source on again, retries at once, because others may still see the previous producer
      const wanted = this.#wanted.peek();
      await waitFor(() => this.isWanted.value && this.#wanted.value !== wanted, delay, membership);
      if (!(await waitFor(() => signalClient.connected.value, MAX_OUTAGE_MS, membership))) return;
    }
  }

  async #reportOffOnce(
    { id: producerId, source, closed, paused }: Producer,
    signalClient: SignalClient,
  ): Promise<Result<{ status?: number }, SignalFailure>> {
    if (!closed && !paused.value) return ok({});
    const data = () => ({ producerId, appData: { mediaStatus: this.#currentStatus(source) } });
    /** An SFU may reject "closeProducer" for a microphone, but accept "pauseProducer". */
    const isClosedMic = closed && source === 'mic';
    const method = closed && !isClosedMic ? 'closeProducer' : 'pauseProducer';
    const isOn = this.isOn.value;
    const response = await signalClient.request(method, data());
    if (isClosedMic && response.ok)
      void this.signalQueue(() =>
        Promise.race([signalClient.request('closeProducer', data()), clock.sleep(MAX_REPORT_MS)]),
      );
    if (response.ok && !response.value.status) this.isAnnounced = isOn;
    return response;
  }

  /**
   * The other members see the status in the latest request. So each request has the current status, even if it is about
   * a previous producer.
   */
  #currentStatus(source: Producer['source']) {
    const current = this.isOn.value && (this.producer.value?.appData as ProducerAppData);
    return current ? current.mediaStatus : offStatus[source];
  }
}
