import { randomUUID } from 'node:crypto';
import { clock } from '../../src/core/clock';
import { SubscribeType } from '../../src/media/protocol';
import type { MediaKind } from '../../src/sfu/records/rtp';
import type { Variants } from '../variants';
import { consumerParameters } from './capabilities';
import type { Delivery, Direction, Peer, Publication } from './Peer';
import type { RemoteRelay } from './relay';

/** A picture may be out of sight for a moment while people look around. */
const UNWATCHED_FOR = 2000;
/** Every stream of a room gets a source of its own, and another for what is sent again. */
let nextSsrc = 100_000;

/** Who is in a meeting's media room, and who gets what. */
export class Room {
  readonly peers = new Map<string, Peer>();
  #due = false;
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
    for (const other of this.peers.values()) if (other !== peer) other.line?.notify('newPeer', peer.record);
    if (this.#speakers.length) peer.line?.notify('activeSpeaker', this.#speakers);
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
    const tell = () => {
      for (const { id, line } of this.peers.values())
        if (id !== peer.id) line?.notify('peerClosed', { peerId: peer.id });
    };
    if (this.variants.has('latePeerClosed')) clock.after(500, tell);
    else tell();
  }

  /** Ends one way of a peer's connection and all that runs over it. */
  closeTransport(peer: Peer, direction: Direction) {
    if (direction === 'send') for (const one of peer.publications.values()) this.closePublication(one);
    else for (const one of peer.deliveries.values()) this.#stop(peer, one);
    const id = peer.transports.get(direction);
    if (id) this.relay.closeTransport(id);
    peer.transports.delete(direction);
  }

  publish(owner: Peer, publication: Pick<Publication, 'kind' | 'cname' | 'appData'>): string {
    const id = randomUUID();
    const picture = 'share' in publication.appData ? SubscribeType.share : SubscribeType.camera;
    const type = publication.kind === 'video' ? picture : undefined;
    owner.publications.set(id, { ...publication, id, owner, type, watched: true });
    this.update();
    return id;
  }

  /** Lets a member of a test crowd be seen or heard, or ends that. */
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

  /** Something changed in what people publish or want to see. */
  update() {
    if (this.#due) return;
    this.#due = true;
    clock.after(0, () => {
      this.#due = false;
      this.#deliver();
    });
  }

  /** The peer has a new socket: what it had not accepted on the old one is offered anew, and it takes itself for watched. */
  offerAgain(peer: Peer) {
    for (const publication of peer.publications.values()) publication.watched = true;
    for (const delivery of peer.deliveries.values()) if (!delivery.accepted) this.#stop(peer, delivery);
    this.update();
  }

  /** Tells everybody who speaks, when that has changed. */
  announceSpeakers(producerIds: string[]) {
    const owners = new Map(
      [...this.peers.values()].flatMap(({ id, publications }) =>
        [...publications.keys()].map((one) => [one, id]),
      ),
    );
    const speakers = producerIds.flatMap((id) => (owners.has(id) ? [{ peerId: owners.get(id)! }] : []));
    if (JSON.stringify(speakers) === JSON.stringify(this.#speakers)) return;
    this.#speakers = speakers;
    for (const { line } of this.peers.values()) line?.notify('activeSpeaker', speakers);
  }

  /** Gives each peer what it wants of what there is, and takes back the rest. */
  #deliver() {
    const publications = [...this.peers.values()].flatMap((peer) => [...peer.publications.values()]);
    const watched = new Set<Publication>();
    for (const peer of this.peers.values()) {
      if (!peer.transports.has('receive')) continue;
      const wanted = new Map(
        publications.flatMap((publication) => {
          const layer = peer.wants(publication);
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
    for (const publication of publications) this.#tellOwner(publication, watched.has(publication));
  }

  async #offer(peer: Peer, publication: Publication, layer: number) {
    const { id: producerId, owner, kind, appData, cname } = publication;
    const delivery = { id: randomUUID(), publication, accepted: false };
    peer.deliveries.set(producerId, delivery);
    const mid = String(peer.offers++);
    nextSsrc += 2;
    const { rtpParameters, options } = consumerParameters(kind, mid, nextSsrc, cname, layer);
    this.relay.consume(delivery.id, producerId, peer.transports.get('receive')!, options);
    const offer = { id: delivery.id, producerId, peerId: owner.id, kind, appData, rtpParameters };
    delivery.accepted = (await peer.line?.request('newConsumer', offer)) ?? false;
    if (delivery.accepted) this.relay.startConsumer(delivery.id);
  }

  #stop(peer: Peer, { id, publication }: Delivery) {
    peer.deliveries.delete(publication.id);
    this.relay.closeConsumer(id);
    peer.line?.notify('consumerClosed', { consumerId: id });
  }

  /** Nobody needs a good picture that nobody sees. */
  #tellOwner(publication: Publication, watched: boolean) {
    publication.cancelNotice?.();
    if (publication.kind !== 'video' || publication.watched === watched) return;
    publication.cancelNotice = clock.after(watched ? 0 : UNWATCHED_FOR, () => {
      publication.watched = watched;
      const { id: producerId, owner } = publication;
      owner.line?.notify('subscribedStatus', { producerId, subscribedStatus: Number(watched) });
    });
  }
}
