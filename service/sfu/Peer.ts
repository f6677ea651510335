import type { PeerRecord, SubscribeType } from '../../src/media/protocol';
import type { MediaKind } from '../../src/sfu/records/rtp';
import type { Room } from './Room';
import type { Signalling } from './Signalling';

export type Direction = 'send' | 'receive';

/** A track that a peer publishes. */
export interface Publication {
  id: string;
  owner: Peer;
  kind: MediaKind;
  /** How to subscribe to it; everybody gets the microphones. */
  type?: SubscribeType;
  /** Keeps what belongs together in time together. */
  cname: string;
  appData: Record<string, unknown>;
  /** What its owner was last told of whether anybody watches. */
  watched: boolean;
  cancelNotice?: () => void;
}

/** A publication on its way to a peer. */
export interface Delivery {
  id: string;
  publication: Publication;
  accepted: boolean;
}

/** One participant as the SFU knows it, from its address to its end. */
export class Peer {
  displayName = '';
  device: PeerRecord['device'] = { flag: null, name: null, version: null };
  /** A member of a test crowd has none. */
  line?: Signalling;
  readonly transports = new Map<Direction, string>();
  readonly publications = new Map<string, Publication>();
  /** By the publication's id. */
  readonly deliveries = new Map<string, Delivery>();
  /** How many streams it was ever offered: names the next. */
  offers = 0;
  #subscriptions = new Map<SubscribeType, Map<string, number>>();
  #abortController = new AbortController();

  constructor(
    readonly id: string,
    readonly room: Room,
  ) {}

  get signal() {
    return this.#abortController.signal;
  }

  get record(): PeerRecord {
    return { id: this.id, displayName: this.displayName, device: this.device };
  }

  owns(transportId: string) {
    return [...this.transports.values()].includes(transportId);
  }

  delivery(consumerId: string) {
    return [...this.deliveries.values()].find(({ id }) => id === consumerId);
  }

  /** Whose pictures it wants to see, with the highest layer that it can use. */
  subscriptions(type: SubscribeType) {
    const peers = this.#subscriptions.get(type) ?? new Map<string, number>();
    this.#subscriptions.set(type, peers);
    return peers;
  }

  /** Removes its subscriptions to another peer. */
  unsubscribeFrom(peerId: string) {
    for (const peers of this.#subscriptions.values()) peers.delete(peerId);
  }

  /** The layer in which it wants a publication; nothing when it does not want it. */
  wants({ owner, type }: Publication): number | undefined {
    if (owner === this) return undefined;
    return type === undefined ? 0 : this.subscriptions(type).get(owner.id);
  }

  /** It has left: it hears that the loss of its connection is no accident. */
  end() {
    if (this.signal.aborted) return;
    this.#abortController.abort();
    this.room.remove(this);
    this.line?.notify('conferenceReleased', {});
    this.line?.close();
  }
}
