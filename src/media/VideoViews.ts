import { computed, effect, signal } from '@preact/signals';
import { Attempts, onAbort } from '../core/abortSignals';
import { clock } from '../core/clock';
import type { Result } from '../core/result';
import type { Consumer } from '../sfu/Consumer';
import type { Engine } from './Engine';
import { MAX_RETRY_DELAY_MS } from './ProducerSlot';
import { SubscribeType } from './protocol';
import { NO_RESPONSE, type SignalFailure } from './SignalSocket';

const FIRST_RETRY_DELAY_MS = 500;

interface View {
  peerId: string;
  spatialLayer: number;
}

/** What the SFU says for each member. */
type SubscribeResults = Map<string, 'agreed' | 'refused' | 'unanswered'>;

/** How some members' pictures were asked for. */
interface Subscription {
  spatialLayer: number;
  verdicts: Promise<SubscribeResults>;
}

/** The members whose camera (or whose share) is on screen: the SFU sends the pictures of no others. */
export class VideoViews {
  readonly #views = signal<readonly View[]>([]);
  /** The members on screen, the earliest view first, with the finest layer that one of their views needs. */
  readonly shown = computed(() => {
    const shown = new Map<string, number>();
    for (const { peerId, spatialLayer } of this.#views.value) {
      shown.set(peerId, Math.max(spatialLayer, shown.get(peerId) ?? 0));
    }
    return shown;
  });
  readonly #paused = new Set<string>();
  readonly #subscribed = new Map<string, Subscription>();
  /** Whose pictures may come all the same: the SFU was asked to send or to stop them, and did not answer. */
  readonly #unconfirmed = new Set<string>();
  #update?: Promise<void>;
  readonly #later: Attempts;
  #retryDelay = FIRST_RETRY_DELAY_MS;

  constructor(
    private engine: Engine,
    private type: SubscribeType,
  ) {
    this.#later = new Attempts(engine.signal);
    const reconnected = () => {
      this.#retryDelay = FIRST_RETRY_DELAY_MS;
      this.#subscribeAgain([...this.shown.value.keys()]);
      /** Also unsubscribes from members whose request got no response. */
      void this.#scheduleUpdate();
    };
    engine.events.on('reconnected', reconnected, engine.signal);
    /** When a member leaves, the SFU may forget the subscriptions to their video. */
    engine.signalClient.events.on('newPeer', ({ id }) => this.#subscribeAgain([id]), engine.signal);
    if (type === SubscribeType.camera) onAbort(engine.signal, this.#chooseLayers());
  }

  /**
   * Shows a member until `abortSignal` ends; layer 0 is the smallest picture, 2 the whole one.
   * Answers whether the SFU agreed to send it.
   */
  async add(peerId: string, spatialLayer: 0 | 1 | 2, abortSignal: AbortSignal): Promise<boolean> {
    const view = { peerId, spatialLayer };
    this.#views.value = [...this.#views.peek(), view];
    this.#retryDelay = FIRST_RETRY_DELAY_MS;
    onAbort(abortSignal, () => {
      this.#views.value = this.#views.peek().filter((other) => other !== view);
      void this.#scheduleUpdate();
    });
    await this.#scheduleUpdate();
    const verdicts = await this.#subscribed.get(peerId)?.verdicts;
    return verdicts?.get(peerId) === 'agreed';
  }

  /** A member on the phone network has turned the camera off: asks for nothing until it is on again. */
  setPaused(peerId: string, paused: boolean) {
    if (paused) this.#paused.add(peerId);
    else this.#paused.delete(peerId);
    void this.#scheduleUpdate();
  }

  /** Nothing was seen of a member: another layer, and back, makes the SFU begin anew. */
  restartStream(peerId: string) {
    const consumer = this.engine.remote.getMember(peerId).videoConsumer.peek();
    const layer = this.shown.peek().get(peerId);
    if (!consumer || layer === undefined) return;
    this.#setPreferredLayer(consumer, layer === 1 ? 2 : 1);
    this.#setPreferredLayer(consumer, layer);
  }

  /** Tells the SFU what has changed, once for all changes that come together. */
  #scheduleUpdate(): Promise<void> {
    this.#update ??= Promise.resolve().then(() => {
      this.#update = undefined;
      this.#updateSubscriptions();
    });
    return this.#update;
  }

  #updateSubscriptions() {
    const wanted = [...this.shown.value].filter(([peerId]) => !this.#paused.has(peerId));
    const seen = new Set(wanted.map(([peerId]) => peerId));
    const gone = [...this.#subscribed.keys(), ...this.#unconfirmed].filter((peerId) => !seen.has(peerId));
    const added = wanted.filter(([peerId]) => !this.#subscribed.has(peerId));
    if (gone.length) void this.#unsubscribeFrom([...new Set(gone)]);
    for (const spatialLayer of [0, 1, 2]) {
      const memlist = added.filter(([, layer]) => layer === spatialLayer).map(([peerId]) => peerId);
      if (memlist.length) void this.#subscribeTo(memlist, spatialLayer);
    }
  }

  async #subscribeTo(memlist: string[], spatialLayer: number) {
    const { signalClient } = this.engine;
    const request = (memlist: string[]) =>
      signalClient.request('subscribeProduce', { subscribeType: this.type, memlist, spatialLayer });
    const verdicts = askForEach(memlist, request, (peerId) => this.#subscribed.has(peerId));
    const subscription = { spatialLayer, verdicts };
    for (const peerId of memlist) {
      this.#unconfirmed.delete(peerId);
      this.#subscribed.set(peerId, subscription);
    }
    for (const [peerId, verdict] of await verdicts) {
      const isLatest = this.#subscribed.get(peerId) === subscription;
      if (verdict === 'agreed' || !isLatest) continue;
      this.#subscribed.delete(peerId);
      if (verdict === 'unanswered') this.#unconfirmed.add(peerId);
    }
    this.#retry(await verdicts);
  }

  async #unsubscribeFrom(memlist: string[]) {
    for (const peerId of memlist) {
      this.#subscribed.delete(peerId);
      this.#unconfirmed.delete(peerId);
    }
    const { signalClient } = this.engine;
    const request = (memlist: string[]) =>
      signalClient.request('unsubscribeProduce', { subscribeType: this.type, memlist });
    const isStillGone = (peerId: string) => !this.#subscribed.has(peerId);
    const verdicts = await askForEach(memlist, request, isStillGone);
    for (const [peerId, verdict] of verdicts) {
      if (verdict === 'unanswered' && isStillGone(peerId)) this.#unconfirmed.add(peerId);
    }
    this.#retry(verdicts);
  }

  /**
   * Asks again after longer and longer pauses until the SFU agrees: after a restart, who sends may not be back yet. On a
   * dead line that waits for the reconnection.
   */
  #retry(verdicts: SubscribeResults) {
    const isAgreed = [...verdicts.values()].every((verdict) => verdict === 'agreed');
    if (isAgreed || !this.engine.signalClient.connected.value) return;
    clock.after(this.#retryDelay, () => void this.#scheduleUpdate(), this.#later.next());
    this.#retryDelay = Math.min(2 * this.#retryDelay, MAX_RETRY_DELAY_MS);
  }

  #subscribeAgain(peerIds: string[]) {
    const shown = peerIds.filter((peerId) => this.shown.peek().has(peerId));
    for (const peerId of shown) this.#subscribed.delete(peerId);
    if (shown.length) void this.#scheduleUpdate();
  }

  /** Keeps what is received as fine as the finest view needs it. */
  #chooseLayers() {
    const chosen = new WeakMap<Consumer, number>();
    return effect(() => {
      for (const [peerId, spatialLayer] of this.shown.value) {
        const consumer = this.engine.remote.getMember(peerId).videoConsumer.value;
        if (!consumer || chosen.get(consumer) === spatialLayer) continue;
        /** The smallest is what comes unasked. */
        const asked =
          chosen.has(consumer) || spatialLayer > 0 || this.#subscribed.get(peerId)?.spatialLayer !== 0;
        chosen.set(consumer, spatialLayer);
        if (asked) this.#setPreferredLayer(consumer, spatialLayer);
      }
    });
  }

  #setPreferredLayer({ id: consumerId }: Consumer, spatialLayer: number) {
    const choice = { consumerId, spatialLayer, temporalLayer: 2 } as const;
    void this.engine.signalClient.request('setConsumerPreferredLayers', choice);
  }
}

/** Asks for all at once, and when that is refused once more for each who is still meant. */
async function askForEach(
  memlist: string[],
  request: (memlist: string[]) => Promise<Result<{ result?: number }, SignalFailure>>,
  isStillMeant: (peerId: string) => boolean,
) {
  const verdicts: SubscribeResults = new Map();
  const ask = async (memlist: string[]) => {
    const answer = await request(memlist);
    const failure = !answer.ok && answer.error.code === NO_RESPONSE ? 'unanswered' : 'refused';
    const verdict = answer.ok && !answer.value.result ? 'agreed' : failure;
    for (const peerId of memlist) verdicts.set(peerId, verdict);
    return verdict;
  };
  if ((await ask(memlist)) === 'refused') {
    await Promise.all(memlist.filter(isStillMeant).map((peerId) => ask([peerId])));
  }
  return verdicts;
}
