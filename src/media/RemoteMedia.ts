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

/** Audio is received at the latest after this time, also if the room isn't visible yet. */
const VISIBILITY_TIMEOUT_MS = 5000;

/** The other members of the media room, and their streams. */
export class RemoteMedia {
  /** The memids of the members who speak, the loudest first. */
  readonly activeSpeakers = signal<readonly string[]>([]);
  readonly #peers = new Map<string, Peer>();
  /** The streams that the SFU offers, by consumer id. Each controller is aborted when the SFU ends the stream. */
  readonly #offers = new Map<string, AbortController>();
  /** The room's page is visible. Audio waits for that, because on a slow device it would delay the page. */
  readonly isRoomVisible = signal(false);

  constructor(
    { events }: SignalClient,
    private transports: Transports,
    abortSignal: AbortSignal,
  ) {
    events.on('newConsumer', (offer) => this.#consume(offer), abortSignal);
    events.on('newPeer', ({ id }) => void this.getMember(id).joinCount.value++, abortSignal);
    // the consumers stay: the SFU sends "consumerClosed" for each of them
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

  /** The members who are in the room now. */
  get peers(): Peer[] {
    return [...this.#peers.values()].filter((peer) => peer.present.value);
  }

  /** Returns the member with this memid, also before they have joined the media room. */
  getMember(id: string): Peer {
    const peer = this.#peers.get(id) ?? new Peer(id);
    this.#peers.set(id, peer);
    return peer;
  }

  /** Replaces the list of members by that of the SFU's join response. Invalid entries are skipped. */
  setPeers(records: unknown) {
    const valid = Array.isArray(records) ? records.filter((record) => v.is(notices.newPeer, record)) : [];
    batch(() => {
      for (const { joinCount } of this.peers) joinCount.value = 0;
      for (const { id } of valid) this.getMember(id).joinCount.value = 1;
    });
    this.activeSpeakers.value = [];
  }

  /** Receives a stream that the SFU offers, and retries with increasing delays. Stops if the SFU ends the stream. */
  async #consume({ accept, ...offered }: SignalEvents['newConsumer']) {
    /** The SFU repeats an offer if the response was lost with the connection. */
    if (this.#offers.has(offered.id)) return accept();
    const offer = new AbortController();
    const abortSignal = anySignal(this.transports.membership, offer.signal);
    this.#offers.set(offered.id, offer);
    onAbort(abortSignal, () => this.#offers.delete(offered.id));
    if (offered.kind === 'audio')
      await waitFor(() => this.isRoomVisible.value, VISIBILITY_TIMEOUT_MS, abortSignal);
    for (let delay = 1000; ; delay *= 2) {
      try {
        const transport = this.transports.whenOpen('receiving', abortSignal);
        const consuming = transport.then((receiving) => receiving.consume(offered));
        const consumer = await unlessAborted(abortSignal, consuming, (late) => late.close());
        if (!consumer) return;
        onAbort(abortSignal, () => consumer.close());
        onAbort(consumer.signal, () => this.#offers.delete(offered.id));
        accept();
        return this.#show(consumer);
      } catch (error) {
        if (!abortSignal.aborted)
          log.error(`could not receive ${offered.kind} of ${offered.peerId}: ${error}`);
        /** The SFU repeats an offer only after a reconnect, so the client has to retry by itself. */
        if (delay < MAX_RETRY_DELAY_MS && (await clock.sleep(delay, abortSignal))) continue;
        this.#offers.delete(offered.id);
        return;
      }
    }
  }

  #show(consumer: Consumer) {
    const peer = this.getMember(consumer.peerId);
    const videoSlot = 'share' in consumer.appData ? peer.screenConsumer : peer.videoConsumer;
    const slot = consumer.track.kind === 'audio' ? peer.audioConsumer : videoSlot;
    slot.value = consumer;
    if (consumer.track.kind === 'audio') playAudio(consumer.track, consumer.signal);
    onAbort(consumer.signal, () => {
      if (slot.value === consumer) slot.value = undefined;
    });
  }
}
