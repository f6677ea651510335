import { computed, effect, signal } from '@preact/signals';
import { clock } from '../core/clock';
import { Attempts, atEnd } from '../core/lifetime';
import type { Result } from '../core/result';
import type { Consumer } from '../sfu/Consumer';
import type { Engine } from './Engine';
import { SubscribeType } from './protocol';
import { type SignalFailure, UNANSWERED } from './SignalSocket';
import { LONGEST_PAUSE } from './Slot';

const FIRST_PAUSE = 500;

interface View {
  peerId: string;
  spatialLayer: number;
}

/** What the SFU says for each member. */
type Verdicts = Map<string, 'agreed' | 'refused' | 'unanswered'>;

/** How some members' pictures were asked for. */
interface Subscription {
  spatialLayer: number;
  verdicts: Promise<Verdicts>;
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
  readonly #leftOver = new Set<string>();
  #update?: Promise<void>;
  readonly #later: Attempts;
  #pause = FIRST_PAUSE;

  constructor(
    private engine: Engine,
    private type: SubscribeType,
  ) {
    this.#later = new Attempts(engine.signal);
    engine.events.on('reconnected', () => this.#subscribeAgain(), engine.signal);
    /** When a member leaves, an SFU may forget the subscriptions to their video. */
    engine.signalClient.events.on(
      'newPeer',
      ({ id }) => this.#subscribed.delete(id) && void this.#tell(),
      engine.signal,
    );
    if (type === SubscribeType.camera) atEnd(engine.signal, this.#chooseLayers());
  }

  /**
   * Shows a member until `life` ends; layer 0 is the smallest picture, 2 the whole one.
   * Answers whether the SFU agreed to send it.
   */
  async add(peerId: string, spatialLayer: 0 | 1 | 2, life: AbortSignal): Promise<boolean> {
    const view = { peerId, spatialLayer };
    this.#views.value = [...this.#views.peek(), view];
    this.#pause = FIRST_PAUSE;
    atEnd(life, () => {
      this.#views.value = this.#views.peek().filter((other) => other !== view);
      void this.#tell();
    });
    await this.#tell();
    const verdicts = await this.#subscribed.get(peerId)?.verdicts;
    return verdicts?.get(peerId) === 'agreed';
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
      this.#subscribe();
    });
    return this.#update;
  }

  #subscribe() {
    const wanted = [...this.shown.value].filter(([peerId]) => !this.#paused.has(peerId));
    const seen = new Set(wanted.map(([peerId]) => peerId));
    const gone = [...this.#subscribed.keys(), ...this.#leftOver].filter((peerId) => !seen.has(peerId));
    const added = wanted.filter(([peerId]) => !this.#subscribed.has(peerId));
    if (gone.length) void this.#stop([...new Set(gone)]);
    for (const spatialLayer of [0, 1, 2]) {
      const memlist = added.filter(([, layer]) => layer === spatialLayer).map(([peerId]) => peerId);
      if (memlist.length) void this.#start(memlist, spatialLayer);
    }
  }

  async #start(memlist: string[], spatialLayer: number) {
    const { signalClient } = this.engine;
    const request = (memlist: string[]) =>
      signalClient.request('subscribeProduce', { subscribeType: this.type, memlist, spatialLayer });
    const verdicts = askForEach(memlist, request, (peerId) => this.#subscribed.has(peerId));
    const subscription = { spatialLayer, verdicts };
    for (const peerId of memlist) {
      this.#leftOver.delete(peerId);
      this.#subscribed.set(peerId, subscription);
    }
    for (const [peerId, verdict] of await verdicts) {
      const isLatest = this.#subscribed.get(peerId) === subscription;
      if (verdict === 'agreed' || !isLatest) continue;
      this.#subscribed.delete(peerId);
      if (verdict === 'unanswered') this.#leftOver.add(peerId);
    }
    this.#repeat(await verdicts);
  }

  async #stop(memlist: string[]) {
    for (const peerId of memlist) {
      this.#subscribed.delete(peerId);
      this.#leftOver.delete(peerId);
    }
    const { signalClient } = this.engine;
    const request = (memlist: string[]) =>
      signalClient.request('unsubscribeProduce', { subscribeType: this.type, memlist });
    const isStillGone = (peerId: string) => !this.#subscribed.has(peerId);
    const verdicts = await askForEach(memlist, request, isStillGone);
    for (const [peerId, verdict] of verdicts) {
      if (verdict === 'unanswered' && isStillGone(peerId)) this.#leftOver.add(peerId);
    }
    this.#repeat(verdicts);
  }

  /**
   * Asks again after longer and longer pauses until the SFU agrees: after a restart, who sends may not be back yet. On a
   * dead line that waits for the reconnection.
   */
  #repeat(verdicts: Verdicts) {
    const isAgreed = [...verdicts.values()].every((verdict) => verdict === 'agreed');
    if (isAgreed || !this.engine.signalClient.connected.value) return;
    clock.after(this.#pause, () => void this.#tell(), this.#later.next());
    this.#pause = Math.min(2 * this.#pause, LONGEST_PAUSE);
  }

  #subscribeAgain() {
    this.#pause = FIRST_PAUSE;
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
        const asked =
          chosen.has(consumer) || spatialLayer > 0 || this.#subscribed.get(peerId)?.spatialLayer !== 0;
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

/** Asks for all at once, and when that is refused once more for each who is still meant. */
async function askForEach(
  memlist: string[],
  request: (memlist: string[]) => Promise<Result<{ result?: number }, SignalFailure>>,
  isStillMeant: (peerId: string) => boolean,
) {
  const verdicts: Verdicts = new Map();
  const ask = async (memlist: string[]) => {
    const answer = await request(memlist);
    const failure = !answer.ok && answer.error.code === UNANSWERED ? 'unanswered' : 'refused';
    const verdict = answer.ok && !answer.value.result ? 'agreed' : failure;
    for (const peerId of memlist) verdicts.set(peerId, verdict);
    return verdict;
  };
  if ((await ask(memlist)) === 'refused') {
    await Promise.all(memlist.filter(isStillMeant).map((peerId) => ask([peerId])));
  }
  return verdicts;
}
