import { computed, signal } from '@preact/signals';
import { queue } from '../core/queue';
import { ok, type Result } from '../core/result';
import type { Producer } from '../sfu/Producer';
import { off, type ProducerAppData } from './protocol';
import type { SignalClient } from './SignalClient';
import { NO_RESPONSE, type SignalFailure } from './SignalSocket';
import { RECONNECT_TIMEOUT_MS, waitFor } from './waitFor';

/** The SFU is asked again after longer and longer pauses, up to this one. */
export const MAX_RETRY_DELAY_MS = 30_000;
/** An SFU that goes on refusing doesn't know it any more. */
const MAX_REFUSALS = 12;
/** By then the engine has given up. */
export const MAX_OUTAGE_MS = 1.5 * RECONNECT_TIMEOUT_MS;

/** One of the three things that a member can send, and what the SFU is told of it. */
export class ProducerSlot {
  readonly producer = signal<Producer | undefined>(undefined);
  readonly isOn = computed(() => this.producer.value?.paused.value === false);
  /** What is switched on comes one after the other, so that there is never a second camera. */
  readonly captureQueue = queue();
  /** What the SFU is asked and told: each time what is true then. */
  readonly signalQueue = queue();
  /** Others may take it for on: they were told so, and of no end since then. */
  isAnnounced = false;
  readonly #wish = signal<AbortController | undefined>(undefined);
  /** It is on, or will be as soon as it can. */
  readonly isWanted = computed(() => this.#wish.value !== undefined);

  /** Answers a signal that ends as soon as it is switched off. */
  switchOn(): AbortSignal {
    const wish = this.#wish.peek() ?? new AbortController();
    this.#wish.value = wish;
    return wish.signal;
  }

  switchOff() {
    const wish = this.#wish.peek();
    this.#wish.value = undefined;
    wish?.abort();
  }

  /** Cancels what is under way for a device that was lost. Returns the signal for opening it again. */
  restart(): AbortSignal {
    const lost = this.#wish.peek();
    this.#wish.value = new AbortController();
    lost?.abort();
    return this.switchOn();
  }

  /** Ends what is sent, on purpose: it isn't opened again. */
  close() {
    const producer = this.producer.peek();
    this.producer.value = undefined;
    producer?.close();
  }

  /** Tells the SFU that something is off until it has heard that, it is on again, or the SFU no longer knows it. */
  async reportOff(producer: Producer, signalClient: SignalClient, membership: AbortSignal) {
    let pause = 500;
    for (let refusals = 0; refusals < MAX_REFUSALS && !membership.aborted; ) {
      const answer = await this.signalQueue(() => this.#reportOffOnce(producer, signalClient));
      if (answer.ok && !answer.value.status) return;
      if (answer.ok || answer.error.code !== NO_RESPONSE) {
        refusals++;
        pause = Math.min(2 * pause, MAX_RETRY_DELAY_MS);
      }
      // before it begins anew others have to hear of the end: to them it would only go on
      const wish = this.#wish.peek();
      await waitFor(() => this.isWanted.value && this.#wish.value !== wish, pause, membership);
      if (!(await waitFor(() => signalClient.connected.value, MAX_OUTAGE_MS, membership))) return;
    }
  }

  /** Others see the latest status that they are told of, so it has to be that of now. */
  async #reportOffOnce(
    { id: producerId, source, closed, paused }: Producer,
    signalClient: SignalClient,
  ): Promise<Result<{ status?: number }, SignalFailure>> {
    if (!closed && !paused.value) return ok({});
    const now = this.isOn.value && (this.producer.value?.appData as ProducerAppData);
    const mediaStatus = now ? now.mediaStatus : off[source];
    const ending = { producerId, appData: { mediaStatus } };
    /** An SFU may know microphones only on and paused. */
    const isClosedMic = closed && source === 'mic';
    const method = closed && !isClosedMic ? 'closeProducer' : 'pauseProducer';
    const answer = await signalClient.request(method, ending);
    if (isClosedMic && answer.ok) void signalClient.request('closeProducer', ending);
    if (answer.ok && !answer.value.status) this.isAnnounced = Boolean(now);
    return answer;
  }
}
