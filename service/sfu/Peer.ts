import type { PeerRecord, SubscribeType } from '../../src/media/protocol';
import type { MediaKind } from '../../src/sfu/records/rtp';
import type { Room } from './Room';
import type { Signalling } from './Signalling';

export type Direction = 'send' | 'receive';

/** A track that a peer sends to the SFU. */
export interface Publication {
  id: string;
  owner: Peer;
  kind: MediaKind;
  /** The subscription that a receiver needs. Microphones have none, because all peers receive them. */
  type?: SubscribeType;
  /** Receivers synchronise tracks with the same cname. */
  cname: string;
  appData: Record<string, unknown>;
  /** Whether any peer subscribes to it, according to the last notification to its owner. */
  watched: boolean;
  cancelNotice?: () => void;
}

/** A publication that is forwarded to a peer. */
export interface Delivery {
  id: string;
  /** Determines its `mid` and its SSRC. */
  number: number;
  publication: Publication;
  accepted: boolean;
}

/** A member of a media room. It exists as soon as the SFU has created a signalling URL for it. */
export class Peer {
  displayName = '';
  device: PeerRecord['device'] = { flag: null, name: null, version: null };
  /** Firefox never sends media to a loopback address. */
  isFirefox = false;
  /** `undefined` for a simulated member without a browser. */
  signalling?: Signalling;
  readonly transports = new Map<Direction, string>();
  readonly publications = new Map<string, Publication>();
  /** The streams that the peer receives, by the id of the publication. */
  readonly deliveries = new Map<string, Delivery>();
  /** How many streams the peer was offered so far. */
  offerCount = 0;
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

  /** The lowest number that none of its current streams has. */
  get freeStreamNumber() {
    const used = new Set([...this.deliveries.values()].map(({ number }) => number));
    let number = 0;
    while (used.has(number)) number++;
    return number;
  }

  /** The peers whose video it subscribes to, with the highest spatial layer of each. */
  subscriptions(type: SubscribeType) {
    const peers = this.#subscriptions.get(type) ?? new Map<string, number>();
    this.#subscriptions.set(type, peers);
    return peers;
  }

  /** Removes its subscriptions to another peer. */
  unsubscribeFrom(peerId: string) {
    for (const peers of this.#subscriptions.values()) peers.delete(peerId);
  }

  /** Returns the spatial layer in which it receives a publication, or `undefined` if it doesn't subscribe to it. */
  layerOf({ owner, type }: Publication): number | undefined {
    if (owner === this) return undefined;
    return type === undefined ? 0 : this.subscriptions(type).get(owner.id);
  }

  /**
   * Removes it from the room, and closes its connection. "conferenceReleased" tells the client that this isn't an
   * outage.
   */
  end() {
    if (this.signal.aborted) return;
    this.#abortController.abort();
    this.room.remove(this);
    this.signalling?.notify('conferenceReleased', {});
    this.signalling?.close();
  }
}
