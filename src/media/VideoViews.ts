import { computed, effect, signal } from '@preact/signals';
import { atEnd } from '../core/lifetime';
import type { Result } from '../core/result';
import type { Consumer } from '../sfu/Consumer';
import type { Engine } from './Engine';
import { SubscribeType } from './protocol';

interface View {
  peerId: string;
  spatialLayer: number;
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
  /** Whose pictures the SFU was asked for, and how fine. */
  readonly #subscribed = new Map<string, number>();
  #update?: Promise<void>;

  constructor(
    private engine: Engine,
    private type: SubscribeType,
  ) {
    engine.events.on('reconnected', () => this.#subscribeAgain(), engine.signal);
    if (type === SubscribeType.camera) atEnd(engine.signal, this.#chooseLayers());
  }

  /**
   * Shows a member until `signal` ends; layer 0 is the smallest picture, 2 the whole one.
   * Answers whether the SFU agreed to send it.
   */
  async add(peerId: string, spatialLayer: 0 | 1 | 2, signal: AbortSignal): Promise<boolean> {
    const view = { peerId, spatialLayer };
    this.#views.value = [...this.#views.peek(), view];
    atEnd(signal, () => {
      this.#views.value = this.#views.peek().filter((other) => other !== view);
      void this.#tell();
    });
    await this.#tell();
    return this.#subscribed.has(peerId);
  }

  /** A member on the phone network has turned the camera off: asks for nothing until it is on again. */
  setPaused(peerId: string, paused: boolean) {
    if (paused) this.#paused.add(peerId);
    else this.#paused.delete(peerId);
    void this.#tell();
  }

  /** Nothing was seen of a member: another layer, and back, makes the SFU begin anew. */
  renew(peerId: string) {
    const consumer = this.engine.remote.getMember(peerId).videoConsumer.peek();
    const layer = this.shown.peek().get(peerId);
    if (!consumer || layer === undefined) return;
    this.#prefer(consumer, layer === 1 ? 2 : 1);
    this.#prefer(consumer, layer);
  }

  /** Tells the SFU what has changed, once for all changes that come together. */
  #tell(): Promise<void> {
    this.#update ??= Promise.resolve().then(() => {
      this.#update = undefined;
      return this.#subscribe();
    });
    return this.#update;
  }

  async #subscribe(again = true): Promise<void> {
    const subscribed = this.#subscribed;
    const wanted = new Map([...this.shown.value].filter(([peerId]) => !this.#paused.has(peerId)));
    const gone = [...subscribed.keys()].filter((peerId) => !wanted.has(peerId));
    const added = [...wanted].filter(([peerId]) => !subscribed.has(peerId));
    for (const peerId of gone) subscribed.delete(peerId);
    for (const [peerId, layer] of added) subscribed.set(peerId, layer);

    const { signalClient } = this.engine;
    const subscribeType = this.type;
    const agreed = await Promise.all([
      gone.length === 0 ||
        isAgreed(signalClient.request('unsubscribeProduce', { subscribeType, memlist: gone })),
      ...[0, 1, 2].map((spatialLayer) => {
        const memlist = added.filter(([, layer]) => layer === spatialLayer).map(([peerId]) => peerId);
        const data = { subscribeType, memlist, spatialLayer };
        return memlist.length === 0 || isAgreed(signalClient.request('subscribeProduce', data));
      }),
    ]);
    if (!agreed.includes(false)) return;
    for (const peerId of gone) subscribed.set(peerId, 0);
    for (const [peerId] of added) subscribed.delete(peerId);
    if (again) await this.#subscribe(false);
  }

  #subscribeAgain() {
    for (const peerId of this.shown.value.keys()) this.#subscribed.delete(peerId);
    void this.#tell();
  }

  /** Keeps what is received as fine as the finest view needs it. */
  #chooseLayers() {
    const chosen = new WeakMap<Consumer, number>();
    return effect(() => {
      for (const [peerId, spatialLayer] of this.shown.value) {
        const consumer = this.engine.remote.getMember(peerId).videoConsumer.value;
        if (!consumer || chosen.get(consumer) === spatialLayer) continue;
        /** The smallest is what comes unasked. */
        const asked = chosen.has(consumer) || spatialLayer > 0 || this.#subscribed.get(peerId) !== 0;
        chosen.set(consumer, spatialLayer);
        if (asked) this.#prefer(consumer, spatialLayer);
      }
    });
  }

  #prefer({ id: consumerId }: Consumer, spatialLayer: number) {
    const choice = { consumerId, spatialLayer, temporalLayer: 2 } as const;
    void this.engine.signalClient.request('setConsumerPreferredLayers', choice);
  }
}

async function isAgreed(asked: Promise<Result<{ result?: number }, unknown>>) {
  const answer = await asked;
  return answer.ok && (answer.value.result ?? 0) === 0;
}
