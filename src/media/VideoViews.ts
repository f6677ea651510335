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

/** The SFU's response for each member. */
type SubscribeResults = Map<string, 'accepted' | 'rejected' | 'noResponse'>;

/** A request for the video of one or more members. */
interface Subscription {
  spatialLayer: number;
  results: Promise<SubscribeResults>;
}

/**
 * Subscribes to the cameras, or to the shares, of the members who are on screen. The SFU sends no other video.
 */
export class VideoViews {
  readonly #views = signal<readonly View[]>([]);
  /** The members on screen, in the order of their first view, with the highest layer that one of their views needs. */
  readonly shown = computed(() => {
    const shown = new Map<string, number>();
    for (const { peerId, spatialLayer } of this.#views.value) {
      shown.set(peerId, Math.max(spatialLayer, shown.get(peerId) ?? 0));
    }
    return shown;
  });
  readonly #paused = new Set<string>();
  readonly #subscribed = new Map<string, Subscription>();
  /** The members of requests without a response. The SFU may be sending their video. */
  readonly #unconfirmed = new Set<string>();
  #update?: Promise<void>;
  readonly #retries: Attempts;
  #retryDelay = FIRST_RETRY_DELAY_MS;

  constructor(
    private engine: Engine,
    private type: SubscribeType,
  ) {
    this.#retries = new Attempts(engine.signal);
    const onReconnected = () => {
      this.#retryDelay = FIRST_RETRY_DELAY_MS;
      this.#subscribeAgain([...this.shown.value.keys()]);
      /** Also unsubscribes from members whose request got no response. */
      void this.#scheduleUpdate();
    };
    engine.events.on('reconnected', onReconnected, engine.signal);
    /** When a member has left and rejoined, the SFU may have forgotten the subscriptions to their video. */
    engine.signalClient.events.on('newPeer', ({ id }) => this.#subscribeAgain([id]), engine.signal);
    if (type === SubscribeType.camera) onAbort(engine.signal, this.#chooseLayers());
  }

  /**
   * Shows a member until `abortSignal` is aborted. Layer 0 is the lowest resolution, 2 the highest.
   * Returns whether the SFU accepted the subscription.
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
    const results = await this.#subscribed.get(peerId)?.results;
    return results?.get(peerId) === 'accepted';
  }

  /** Ends the subscription to a member on the phone network while their camera is off. */
  setPaused(peerId: string, paused: boolean) {
    if (paused) this.#paused.add(peerId);
    else this.#paused.delete(peerId);
    void this.#scheduleUpdate();
  }

  /**
   * Makes the SFU send a key frame, by selecting another layer and the previous one again. For video that doesn't
   * start.
   */
  restartStream(peerId: string) {
    const consumer = this.engine.remote.getMember(peerId).videoConsumer.peek();
    const layer = this.shown.peek().get(peerId);
    if (!consumer || layer === undefined) return;
    this.#setPreferredLayer(consumer, layer === 1 ? 2 : 1);
    this.#setPreferredLayer(consumer, layer);
  }

  /** Updates the subscriptions in the next microtask, so that changes at the same time need one request. */
  #scheduleUpdate(): Promise<void> {
    this.#update ??= Promise.resolve().then(() => {
      this.#update = undefined;
      this.#updateSubscriptions();
    });
    return this.#update;
  }

  #updateSubscriptions() {
    const wanted = [...this.shown.value].filter(([peerId]) => !this.#paused.has(peerId));
    const wantedIds = new Set(wanted.map(([peerId]) => peerId));
    const removed = [...this.#subscribed.keys(), ...this.#unconfirmed].filter(
      (peerId) => !wantedIds.has(peerId),
    );
    const added = wanted.filter(([peerId]) => !this.#subscribed.has(peerId));
    if (removed.length) void this.#unsubscribeFrom([...new Set(removed)]);
    for (const spatialLayer of [0, 1, 2]) {
      const memlist = added.filter(([, layer]) => layer === spatialLayer).map(([peerId]) => peerId);
      if (memlist.length) void this.#subscribeTo(memlist, spatialLayer);
    }
  }

  async #subscribeTo(memlist: string[], spatialLayer: number) {
    const { signalClient } = this.engine;
    /** The SFU may have rejected a layer that it doesn't have. `#chooseLayers` requests it again for the stream. */
    const request = (memlist: string[], isRepeated: boolean) =>
      signalClient.request('subscribeProduce', {
        subscribeType: this.type,
        memlist,
        spatialLayer: isRepeated ? 0 : spatialLayer,
      });
    const results = requestForEach(memlist, request, (peerId) => this.#subscribed.has(peerId));
    const subscription = { spatialLayer, results };
    for (const peerId of memlist) {
      this.#unconfirmed.delete(peerId);
      this.#subscribed.set(peerId, subscription);
    }
    for (const [peerId, result] of await results) {
      const isLatest = this.#subscribed.get(peerId) === subscription;
      if (result === 'accepted' || !isLatest) continue;
      this.#subscribed.delete(peerId);
      if (result === 'noResponse') this.#unconfirmed.add(peerId);
    }
    this.#retry(await results);
  }

  async #unsubscribeFrom(memlist: string[]) {
    for (const peerId of memlist) {
      this.#subscribed.delete(peerId);
      this.#unconfirmed.delete(peerId);
    }
    const { signalClient } = this.engine;
    const request = (memlist: string[]) =>
      signalClient.request('unsubscribeProduce', { subscribeType: this.type, memlist });
    const isStillUnwanted = (peerId: string) => !this.#subscribed.has(peerId);
    const results = await requestForEach(memlist, request, isStillUnwanted);
    for (const [peerId, result] of results) {
      if (result === 'noResponse' && isStillUnwanted(peerId)) this.#unconfirmed.add(peerId);
    }
    this.#retry(results);
  }

  /**
   * Retries with increasing delays until the SFU accepts. Example: after the SFU has restarted, the other member may
   * not have rejoined yet. While disconnected, nothing is sent, because `reconnected` subscribes again.
   */
  #retry(results: SubscribeResults) {
    const isAccepted = [...results.values()].every((result) => result === 'accepted');
    if (isAccepted || !this.engine.signalClient.connected.value) return;
    clock.after(this.#retryDelay, () => void this.#scheduleUpdate(), this.#retries.next());
    this.#retryDelay = Math.min(2 * this.#retryDelay, MAX_RETRY_DELAY_MS);
  }

  #subscribeAgain(peerIds: string[]) {
    const shown = peerIds.filter((peerId) => this.shown.peek().has(peerId));
    for (const peerId of shown) this.#subscribed.delete(peerId);
    if (shown.length) void this.#scheduleUpdate();
  }

  /** Keeps the layer of each received camera at the highest that one of its views needs. */
  #chooseLayers() {
    const chosen = new WeakMap<Consumer, number>();
    return effect(() => {
      for (const [peerId, spatialLayer] of this.shown.value) {
        const consumer = this.engine.remote.getMember(peerId).videoConsumer.value;
        if (!consumer || chosen.get(consumer) === spatialLayer) continue;
        /** The SFU sends layer 0 without a request. */
        const isNeeded =
          chosen.has(consumer) || spatialLayer > 0 || this.#subscribed.get(peerId)?.spatialLayer !== 0;
        chosen.set(consumer, spatialLayer);
        if (isNeeded) this.#setPreferredLayer(consumer, spatialLayer);
      }
    });
  }

  #setPreferredLayer({ id: consumerId }: Consumer, spatialLayer: number) {
    const preferredLayer = { consumerId, spatialLayer, temporalLayer: 2 } as const;
    void this.engine.signalClient.request('setConsumerPreferredLayers', preferredLayer);
  }
}

/**
 * Sends one request for all members. If the SFU rejects it, sends one for each member for whom `isStillWanted` is true.
 */
async function requestForEach(
  memlist: string[],
  request: (memlist: string[], isRepeated: boolean) => Promise<Result<{ result?: number }, SignalFailure>>,
  isStillWanted: (peerId: string) => boolean,
) {
  const results: SubscribeResults = new Map();
  const send = async (memlist: string[], isRepeated: boolean) => {
    const response = await request(memlist, isRepeated);
    const failure = !response.ok && response.error.code === NO_RESPONSE ? 'noResponse' : 'rejected';
    const result = response.ok && !response.value.result ? 'accepted' : failure;
    for (const peerId of memlist) results.set(peerId, result);
    return result;
  };
  if ((await send(memlist, false)) === 'rejected') {
    await Promise.all(memlist.filter(isStillWanted).map((peerId) => send([peerId], true)));
  }
  return results;
}
