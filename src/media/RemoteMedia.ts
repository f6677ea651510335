import { batch, signal } from '@preact/signals';
import * as v from 'valibot';
import { anySignal, onAbort, unlessAborted } from '../core/abortSignals';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import { playAudio } from '../platform/web/sound';
import type { Consumer } from '../sfu/Consumer';
import { Peer } from './Peer';
import { MAX_RETRY_DELAY_MS } from './ProducerSlot';
import { notices } from './protocol';
import type { SignalClient, SignalEvents } from './SignalClient';
import type { Transports } from './Transports';
import { waitFor } from './waitFor';

const log = logger('RemoteMedia');

/** Voices wait no longer for the room to be seen, in milliseconds. */
const VISIBILITY_TIMEOUT_MS = 5000;

/** The other members of the room and what is received of them. */
export class RemoteMedia {
  /** Who speaks, the loudest first. */
  readonly activeSpeakers = signal<readonly string[]>([]);
  readonly #peers = new Map<string, Peer>();
  /** What the SFU offers, by the consumer's id, until it takes that back. */
  readonly #offers = new Map<string, AbortController>();
  /** The room is on screen and can be listened to. Voices keep a slow device longer than all that is seen. */
  readonly isRoomVisible = signal(false);

  constructor(
    { events }: SignalClient,
    private transports: Transports,
    abortSignal: AbortSignal,
  ) {
    events.on('newConsumer', (offer) => this.#consume(offer), abortSignal);
    events.on('newPeer', ({ id }) => void this.getMember(id).joinCount.value++, abortSignal);
    // what is received of them ends by itself: the SFU tells of each stream
    events.on(
      'peerClosed',
      ({ peerId }) => {
        const { joinCount } = this.getMember(peerId);
        joinCount.value = Math.max(0, joinCount.value - 1);
      },
      abortSignal,
    );
    events.on('consumerClosed', ({ consumerId }) => this.#offers.get(consumerId)?.abort(), abortSignal);
    events.on(
      'activeSpeaker',
      (speakers) => {
        this.activeSpeakers.value = speakers.map(({ peerId }) => peerId).filter(Boolean);
      },
      abortSignal,
    );
  }

  /** The members that are in the room now. */
  get peers(): Peer[] {
    return [...this.#peers.values()].filter((peer) => peer.present.value);
  }

  /** Whoever has this id, in the room or not yet. */
  getMember(id: string): Peer {
    const peer = this.#peers.get(id) ?? new Peer(id);
    this.#peers.set(id, peer);
    return peer;
  }

  /** Takes over who is there, as the SFU names them; an odd entry costs only itself. */
  setPeers(records: unknown) {
    const named = Array.isArray(records) ? records.filter((record) => v.is(notices.newPeer, record)) : [];
    batch(() => {
      for (const { joinCount } of this.peers) joinCount.value = 0;
      for (const { id } of named) this.getMember(id).joinCount.value = 1;
    });
    this.activeSpeakers.value = [];
  }

  /** Receives what the SFU offers, unless it takes that back before. */
  async #consume({ accept, ...offered }: SignalEvents['newConsumer']) {
    /** The answer got lost with a connection. */
    if (this.#offers.has(offered.id)) return accept();
    const offer = new AbortController();
    const wanted = anySignal(this.transports.membership, offer.signal);
    this.#offers.set(offered.id, offer);
    onAbort(wanted, () => this.#offers.delete(offered.id));
    if (offered.kind === 'audio')
      await waitFor(() => this.isRoomVisible.value, VISIBILITY_TIMEOUT_MS, wanted);
    for (let pause = 1000; ; pause *= 2) {
      try {
        const transport = this.transports.whenOpen('receiving', wanted);
        const coming = transport.then((receiving) => receiving.consume(offered));
        const consumer = await unlessAborted(wanted, coming, (late) => late.close());
        if (!consumer) return;
        onAbort(wanted, () => consumer.close());
        onAbort(consumer.signal, () => this.#offers.delete(offered.id));
        accept();
        return this.#show(consumer);
      } catch (error) {
        if (!wanted.aborted) log.error(`cannot receive ${offered.kind} of ${offered.peerId}: ${error}`);
        /** The SFU does not offer it again on a line that holds. */
        if (pause < MAX_RETRY_DELAY_MS && (await clock.sleep(pause, wanted))) continue;
        this.#offers.delete(offered.id);
        return;
      }
    }
  }

  #show(consumer: Consumer) {
    const peer = this.getMember(consumer.peerId);
    const picture = 'share' in consumer.appData ? peer.screenConsumer : peer.videoConsumer;
    const slot = consumer.track.kind === 'audio' ? peer.audioConsumer : picture;
    slot.value = consumer;
    if (consumer.track.kind === 'audio') playAudio(consumer.track, consumer.signal);
    onAbort(consumer.signal, () => {
      if (slot.value === consumer) slot.value = undefined;
    });
  }
}
