import { isRetryable } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';
import { withRetry } from '../retry';
import { type MessageDataModel, readMessages } from './message';

const log = logger('push');

/**
 * The two sequences of a meeting's push messages: `seq` counts changes of the meeting, `mem_seq` those of its members.
 */
export type Sequence = 'seq' | 'mem_seq';

/** If more messages are missing, everything is loaded again instead. */
const MAX_MISSING = 49;
/**
 * How long to retry fetching missing messages. Only they tell, for example, that a recording has ended and another one
 * has started.
 */
const FETCH_TIMEOUT_MS = 15_000;
/** The shortest time between two reloads, because a service may skip numbers all the time. */
const RELOAD_INTERVAL_MS = 10_000;
/** If applying messages takes longer than this, the page updates before the next message. */
const MAX_BLOCKING_MS = 16;

interface InboxHandlers {
  /** Whether messages of the meeting with this uuid belong here. */
  isOwnMeeting(uuid: string | undefined): boolean;
  /** Applies a message. Without a number, it belongs to no sequence. */
  apply(message: MessageDataModel, sequence?: Sequence): unknown;
  /** Requests the messages after this number. */
  fetchMissing(sequence: Sequence, last: number): Promise<Outcome<unknown[]>>;
  /** Loads the records that this sequence changes, and updates `lastApplied`. */
  reload(sequence: Sequence): unknown;
}

type Item = MessageDataModel | (() => Promise<unknown>);

/** The sequence of a message, or `undefined` if it has no number. */
function sequenceOf({ seq, mem_seq, uuid }: MessageDataModel): Sequence | undefined {
  if (seq !== undefined && uuid) return 'seq';
  return mem_seq === undefined ? undefined : 'mem_seq';
}

/**
 * Applies the push messages of one meeting. Each sequence is applied in the order of its numbers: duplicates are
 * skipped, and missing messages are fetched first. The sequences don't wait for each other, and messages without a
 * number don't wait at all.
 */
export class Inbox {
  /** The numbers of the last messages that were applied. */
  readonly lastApplied: Record<Sequence, number | undefined> = { seq: undefined, mem_seq: undefined };
  readonly #queued: Record<Sequence, Item[]> = { seq: [], mem_seq: [] };
  readonly #processing = new Set<Sequence>();
  /** When the latest reload starts, or has started. */
  readonly #reloadAt: Record<Sequence, number> = { seq: -RELOAD_INTERVAL_MS, mem_seq: -RELOAD_INTERVAL_MS };

  constructor(
    private readonly handlers: InboxHandlers,
    private readonly signal: AbortSignal,
  ) {}

  receive(messages: readonly MessageDataModel[]) {
    for (const message of messages) {
      const sequence = sequenceOf(message);
      if (this.signal.aborted) return;
      if (!sequence) void this.#runItem(message);
      else if (this.handlers.isOwnMeeting(message.uuid)) this.#add(sequence, message);
      else log.warning(`ignored ${message.event} of another meeting`);
    }
  }

  /** Runs `work` between two messages of a sequence. Messages that arrive during it wait. */
  run<T>(sequence: Sequence, work: () => Promise<T>): Promise<T> {
    return new Promise((done) => this.#add(sequence, async () => done(await work())));
  }

  /** Fetches and applies missed messages. Returns `false` if the service rejects the request. */
  async fetchMissed(): Promise<boolean> {
    // members first, because the effect of a setting may depend on their roles
    const sequences = (['mem_seq', 'seq'] as const).filter((one) => this.lastApplied[one] !== undefined);
    const replies = await Promise.all(sequences.map((sequence) => this.#fetchMissing(sequence)));
    for (const reply of replies) if (reply?.ok) this.receive(readMessages(reply.value));
    return replies.every((reply) => !reply || reply.ok || isRetryable(reply.error));
  }

  /**
   * Applies all messages up to the number of a loaded record. Must be called within `run`. Returns `false` if the service
   * rejects the request for them.
   */
  async applyUpTo(sequence: Sequence, number = 0): Promise<boolean> {
    const missing = () => number - (this.lastApplied[sequence] ?? number);
    const queued = this.#queued[sequence];
    const isIncluded = (item?: Item) => typeof item === 'object' && item[sequence]! <= number;
    while (isIncluded(queued[0])) await this.#runItem(queued.shift()!, sequence);
    if (missing() <= 0 || missing() > MAX_MISSING) return true;
    const reply = await this.#fetchMissing(sequence);
    for (const message of readMessages(reply?.ok ? reply.value : [])) await this.#runItem(message, sequence);
    return !reply || reply.ok || isRetryable(reply.error);
  }

  #fetchMissing = (sequence: Sequence) =>
    withRetry(this.signal, FETCH_TIMEOUT_MS, () =>
      this.handlers.fetchMissing(sequence, this.lastApplied[sequence]!),
    );

  #add(sequence: Sequence, item: Item) {
    this.#queued[sequence].push(item);
    void this.#process(sequence);
  }

  async #process(sequence: Sequence) {
    if (this.#processing.has(sequence)) return;
    this.#processing.add(sequence);
    const queued = this.#queued[sequence];
    let startedAt = clock.elapsed();
    while (queued.length && !this.signal.aborted) {
      const running = this.#runItem(queued.shift()!, sequence);
      if (running instanceof Promise) await running;
      if (clock.elapsed() - startedAt < MAX_BLOCKING_MS) continue;
      await clock.sleep(0, this.signal);
      startedAt = clock.elapsed();
    }
    this.#processing.delete(sequence);
  }

  /** Applies a message or runs queued work. An error is logged, so that the next ones are still applied. */
  #runItem(item: Item, sequence?: Sequence): unknown {
    const fail = (error: Error) => {
      log.error(`${typeof item === 'function' ? 'loading' : item.event} failed: ${error.message}`);
    };
    try {
      const running = typeof item === 'function' ? item() : this.#apply(item, sequence);
      return running instanceof Promise ? running.catch(fail) : undefined;
    } catch (error) {
      return fail(error as Error);
    }
  }

  #apply(message: MessageDataModel, sequence?: Sequence): unknown {
    if (!sequence) return this.handlers.apply(message);
    const number = message[sequence]!;
    const last = this.lastApplied[sequence] ?? number - 1;
    if (number <= last) return undefined;
    if (number > last + 1) return this.#fillGap(sequence, message, last);
    this.lastApplied[sequence] = number;
    return this.handlers.apply(message, sequence);
  }

  /**
   * Fetches the messages that are missing before this one. If the service doesn't return them, everything is loaded
   * again.
   */
  async #fillGap(sequence: Sequence, message: MessageDataModel, last: number) {
    const isTooLong = message[sequence]! - last > MAX_MISSING;
    const reply = isTooLong ? undefined : await this.#fetchMissing(sequence);
    const missing = readMessages(reply?.ok ? reply.value : []).filter(
      (fetched) => (fetched[sequence] ?? 0) > last,
    );
    log.warning(
      `${message[sequence]! - last - 1} messages are missing after ${last}, fetched ${missing.length}`,
    );
    this.lastApplied[sequence] = (missing[0] ?? message)[sequence]! - 1;
    this.#queued[sequence].unshift(...missing, message);
    if (!missing.length) this.#scheduleReload(sequence);
  }

  #scheduleReload(sequence: Sequence) {
    const now = clock.elapsed();
    const latest = this.#reloadAt[sequence];
    if (latest > now) return;
    this.#reloadAt[sequence] = Math.max(now, latest + RELOAD_INTERVAL_MS);
    clock.after(this.#reloadAt[sequence] - now, () => this.handlers.reload(sequence), this.signal);
  }
}
