import { isRetryable } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';
import { withRetry } from '../retry';
import { type MessageDataModel, readMessages } from './message';

const log = logger('push');

/** The two rows of numbers of a meeting: its own changes, and those of its members. */
export type Sequence = 'seq' | 'mem_seq';

/** Where more is missing than this, everything is loaded anew. */
const MAX_MISSING = 49;
/** They are worth a wait: no list tells what has ended and begun again meanwhile. */
const FETCH_TIMEOUT_MS = 15_000;
/** The shortest time between two reloads, because a service may skip numbers again and again. */
const RELOAD_INTERVAL_MS = 10_000;
/** So many milliseconds at a time go into messages; then the screen has its turn. */
const MAX_BLOCKING_MS = 16;

interface InboxHandlers {
  /** Whether a message of the meeting with this uuid concerns this one. */
  isOwnMeeting(uuid: string | undefined): boolean;
  /** Applies a message. One without a number has no row. */
  apply(message: MessageDataModel, sequence?: Sequence): unknown;
  /** Asks for the messages after the number that was taken last. */
  fetchMissing(sequence: Sequence, last: number): Promise<Outcome<unknown[]>>;
  /** Loads anew what this row tells of, in its turn, and sets the number in `lastApplied`. */
  reload(sequence: Sequence): unknown;
}

type Item = MessageDataModel | (() => Promise<unknown>);

/** The row on which a message is numbered, if it is. */
function sequenceOf({ seq, mem_seq, uuid }: MessageDataModel): Sequence | undefined {
  if (seq !== undefined && uuid) return 'seq';
  return mem_seq === undefined ? undefined : 'mem_seq';
}

/**
 * The messages of one meeting. Those of a row are taken one at a time and in the order of their numbers: nothing is
 * applied twice, and what is missing is fetched first. No row waits for the other, and what has no number for nothing.
 */
export class Inbox {
  /** The numbers that were taken last. */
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
      else log.warning(`${message.event} is of another meeting`);
    }
  }

  /** Does something between two messages of a row; those that come meanwhile wait. */
  run<T>(sequence: Sequence, work: () => Promise<T>): Promise<T> {
    return new Promise((done) => this.#add(sequence, async () => done(await work())));
  }

  /** Asks for numbered messages that have not come. Answers whether the service tells of them. */
  async fetchMissed(): Promise<boolean> {
    // who is who first, as what is settled may depend on it; before the first number nothing can be missing
    const rows = (['mem_seq', 'seq'] as const).filter((row) => this.lastApplied[row] !== undefined);
    const replies = await Promise.all(rows.map((row) => this.#fetchMissing(row)));
    for (const reply of replies) if (reply?.ok) this.receive(readMessages(reply.value));
    return replies.every((reply) => !reply || reply.ok || isRetryable(reply.error));
  }

  /** Within `run`: takes the messages up to this number first, which a list has already. */
  async applyUpTo(sequence: Sequence, number = 0) {
    const missing = () => number - (this.lastApplied[sequence] ?? number);
    const waiting = this.#queued[sequence];
    const isNext = (item?: Item) => typeof item === 'object' && item[sequence]! <= number;
    while (isNext(waiting[0])) await this.#runItem(waiting.shift()!, sequence);
    if (missing() <= 0 || missing() > MAX_MISSING) return;
    const reply = await this.#fetchMissing(sequence);
    for (const message of readMessages(reply?.ok ? reply.value : [])) await this.#runItem(message, sequence);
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
    const waiting = this.#queued[sequence];
    let began = clock.elapsed();
    while (waiting.length && !this.signal.aborted) {
      const working = this.#runItem(waiting.shift()!, sequence);
      if (working instanceof Promise) await working;
      if (clock.elapsed() - began < MAX_BLOCKING_MS) continue;
      await clock.sleep(0, this.signal);
      began = clock.elapsed();
    }
    this.#processing.delete(sequence);
  }

  /** Whatever goes wrong with one of them harms none of the others. */
  #runItem(item: Item, sequence?: Sequence): unknown {
    const fail = (error: Error) => {
      log.error(`${typeof item === 'function' ? 'loading' : item.event} failed: ${error.message}`);
    };
    try {
      const working = typeof item === 'function' ? item() : this.#apply(item, sequence);
      return working instanceof Promise ? working.catch(fail) : undefined;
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

  /** Messages before this one are missing. If the service doesn't tell them, it does how everything is now. */
  async #fillGap(sequence: Sequence, message: MessageDataModel, last: number) {
    const isLong = message[sequence]! - last > MAX_MISSING;
    const reply = isLong ? undefined : await this.#fetchMissing(sequence);
    const lost = readMessages(reply?.ok ? reply.value : []).filter(
      (fetched) => (fetched[sequence] ?? 0) > last,
    );
    log.warning(
      `${message[sequence]! - last - 1} messages are missing after ${last}, fetched ${lost.length}`,
    );
    this.lastApplied[sequence] = (lost[0] ?? message)[sequence]! - 1;
    this.#queued[sequence].unshift(...lost, message);
    if (!lost.length) this.#scheduleReload(sequence);
  }

  #scheduleReload(sequence: Sequence) {
    const now = clock.elapsed();
    const latest = this.#reloadAt[sequence];
    if (latest > now) return;
    this.#reloadAt[sequence] = Math.max(now, latest + RELOAD_INTERVAL_MS);
    clock.after(this.#reloadAt[sequence] - now, () => this.handlers.reload(sequence), this.signal);
  }
}
