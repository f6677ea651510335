import { randomUUID } from 'node:crypto';
import { clock } from '../../src/core/clock';
import { SubscribeType } from '../../src/media/protocol';
import type { MediaKind } from '../../src/sfu/records/rtp';
import type { Variants } from '../variants';
import { consumerParameters } from './capabilities';
import type { Delivery, Direction, Peer, Publication } from './Peer';
import type { RemoteRelay } from './relay';

/** The owner of an unwatched camera is notified after this time, because members may just be turning the page. */
const UNWATCHED_DELAY_MS = 2000;
/** Forwarded streams have even SSRCs from here on. Their retransmissions have the following number. */
const FIRST_SSRC = 100_000;

/** The media room of a meeting: its members, and which streams are forwarded to whom. */
export class Room {
  readonly peers = new Map<string, Peer>();
  #isUpdatePending = false;
  #speakers: { peerId: string }[] = [];

  constructor(
    readonly id: string,
    private relay: RemoteRelay,
    private variants: Variants,
  ) {}

  add(peer: Peer) {
    const before = this.peers.get(peer.id);
    if (before !== peer) before?.end();
    this.peers.set(peer.id, peer);
    for (const other of this.peers.values())
      if (other !== peer) other.signalling?.notify('newPeer', peer.record);
    if (this.#speakers.length) peer.signalling?.notify('activeSpeaker', this.#speakers);
    this.update();
  }

  remove(peer: Peer) {
    this.closeTransport(peer, 'send');
    this.closeTransport(peer, 'receive');
    if (this.peers.get(peer.id) !== peer) return;
    this.peers.delete(peer.id);
    if (this.variants.has('lostSubscriptions'))
      for (const other of this.peers.values()) other.unsubscribeFrom(peer.id);
    this.#deliver();
    const notifyOthers = () => {
      for (const { id, signalling } of this.peers.values())
        if (id !== peer.id) signalling?.notify('peerClosed', { peerId: peer.id });
    };
    if (this.variants.has('latePeerClosed')) clock.after(500, notifyOthers);
    else notifyOthers();
  }

  /** Closes one of a peer's two transports, with all its streams. */
  closeTransport(peer: Peer, direction: Direction) {
    if (direction === 'send') for (const one of peer.publications.values()) this.closePublication(one);
    else for (const one of peer.deliveries.values()) this.#stop(peer, one);
    const id = peer.transports.get(direction);
    if (id) this.relay.closeTransport(id);
    peer.transports.delete(direction);
  }

  publish(owner: Peer, publication: Pick<Publication, 'kind' | 'cname' | 'appData'>): string {
    const id = randomUUID();
    const videoType = 'share' in publication.appData ? SubscribeType.share : SubscribeType.camera;
    const type = publication.kind === 'video' ? videoType : undefined;
    owner.publications.set(id, { ...publication, id, owner, type, watched: true });
    this.update();
    return id;
  }

  /** Starts or stops the recorded video or audio of a simulated member. */
  setRecorded(peer: Peer, kind: MediaKind, on: boolean) {
    const running = [...peer.publications.values()].find((one) => one.kind === kind);
    if (running && !on) this.closePublication(running);
    if (running || !on) return;
    this.relay.produceRecorded(this.publish(peer, { kind, cname: peer.id, appData: {} }), kind);
  }

  closePublication({ id, owner, cancelNotice }: Publication) {
    cancelNotice?.();
    owner.publications.delete(id);
    this.relay.closeProducer(id);
    this.update();
  }

  /** Starts and stops streams after publications or subscriptions have changed. */
  update() {
    if (this.#isUpdatePending) return;
    this.#isUpdatePending = true;
    clock.after(0, () => {
      this.#isUpdatePending = false;
      this.#deliver();
    });
  }

  /**
   * Called after a reconnect. Offers the streams again that the peer hadn't accepted. The client now assumes that its
   * camera is watched. Setting `watched` lets `update` notify it if that's wrong.
   */
  resume(peer: Peer) {
    for (const publication of peer.publications.values()) publication.watched = true;
    if (!this.variants.has('finalOffers'))
      for (const delivery of peer.deliveries.values()) if (!delivery.accepted) this.#stop(peer, delivery);
    this.update();
  }

  /** Notifies all members when the speakers have changed. */
  announceSpeakers(producerIds: string[]) {
    const owners = new Map(
      [...this.peers.values()].flatMap(({ id, publications }) =>
        [...publications.keys()].map((one) => [one, id]),
      ),
    );
    const speakers = producerIds.flatMap((id) => (owners.has(id) ? [{ peerId: owners.get(id)! }] : []));
    if (JSON.stringify(speakers) === JSON.stringify(this.#speakers)) return;
    this.#speakers = speakers;
    for (const { signalling } of this.peers.values()) signalling?.notify('activeSpeaker', speakers);
  }

  /** Offers each peer the streams that it subscribes to, and stops all others. */
  #deliver() {
    const publications = [...this.peers.values()].flatMap((peer) => [...peer.publications.values()]);
    const watched = new Set<Publication>();
    for (const peer of this.peers.values()) {
      if (!peer.transports.has('receive')) continue;
      const wanted = new Map(
        publications.flatMap((publication) => {
          const layer = peer.layerOf(publication);
          return layer === undefined ? [] : [[publication, layer]];
        }),
      );
      for (const delivery of peer.deliveries.values()) {
        if (!wanted.has(delivery.publication)) this.#stop(peer, delivery);
      }
      for (const [publication, layer] of wanted) {
        watched.add(publication);
        if (!peer.deliveries.has(publication.id)) this.#offer(peer, publication, layer);
      }
    }
    for (const publication of publications) this.#notifyOwner(publication, watched.has(publication));
  }

  async #offer(peer: Peer, publication: Publication, layer: number) {
    const { id: producerId, owner, kind, appData, cname } = publication;
    const number = this.variants.has('reusedStreamIds') ? peer.freeStreamNumber : ++peer.offerCount;
    const delivery = { id: randomUUID(), number, publication, accepted: false };
    peer.deliveries.set(producerId, delivery);
    const ssrc = FIRST_SSRC + 2 * number;
    const { rtpParameters, options } = consumerParameters(kind, String(number), ssrc, cname, layer);
    this.relay.consume(delivery.id, producerId, peer.transports.get('receive')!, options);
    const offer = { id: delivery.id, producerId, peerId: owner.id, kind, appData, rtpParameters };
    delivery.accepted = (await peer.signalling?.request('newConsumer', offer)) ?? false;
    if (delivery.accepted) this.relay.startConsumer(delivery.id);
  }

  #stop(peer: Peer, { id, publication }: Delivery) {
    peer.deliveries.delete(publication.id);
    this.relay.closeConsumer(id);
    peer.signalling?.notify('consumerClosed', { consumerId: id });
  }

  /** Notifies a publisher whether any peer subscribes to its video, so that it can lower the quality. */
  #notifyOwner(publication: Publication, watched: boolean) {
    publication.cancelNotice?.();
    if (publication.kind !== 'video' || publication.watched === watched) return;
    publication.cancelNotice = clock.after(watched ? 0 : UNWATCHED_DELAY_MS, () => {
      publication.watched = watched;
      const { id: producerId, owner } = publication;
      owner.signalling?.notify('subscribedStatus', { producerId, subscribedStatus: Number(watched) });
    });
  }
}
