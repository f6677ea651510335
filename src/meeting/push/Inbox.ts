import { isTemporary } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';
import { patiently } from '../patiently';
import { type MessageDataModel, readMessages } from './message';

const log = logger('push');

/** The two rows of numbers of a meeting: its own changes, and those of its members. */
export type Row = 'seq' | 'mem_seq';

/** Where more is missing than this, everything is loaded anew. */
const MOST_MISSING = 49;
/** They are worth a wait: no list tells what has ended and begun again meanwhile. */
const LONGEST_NEWS = 15_000;
/** So many milliseconds at a time go into messages; then the screen has its turn. */
const STRETCH = 16;

interface Receiver {
  /** Whether a message of the meeting with this uuid concerns this one. */
  isHere(uuid: string | undefined): boolean;
  /** Applies a message. One without a number has no row. */
  take(message: MessageDataModel, row?: Row): unknown;
  /** Asks for the messages after the number that was taken last. */
  fetchLost(row: Row, last: number): Promise<Outcome<unknown[]>>;
  /** Loads anew what this row tells of, in its turn, and sets the number in `last`. */
  reload(row: Row): unknown;
}

type Item = MessageDataModel | (() => Promise<unknown>);

/** The row on which a message is numbered, if it is. */
function rowOf({ seq, mem_seq, uuid }: MessageDataModel): Row | undefined {
  if (seq !== undefined && uuid) return 'seq';
  return mem_seq === undefined ? undefined : 'mem_seq';
}

/**
 * The messages of one meeting. Those of a row are taken one at a time and in the order of their numbers: nothing is
 * applied twice, and what is missing is fetched first. No row waits for the other, and what has no number for nothing.
 */
export class Inbox {
  /** The numbers that were taken last. */
  readonly last: Record<Row, number | undefined> = { seq: undefined, mem_seq: undefined };
  readonly #waiting: Record<Row, Item[]> = { seq: [], mem_seq: [] };
  readonly #working = new Set<Row>();

  constructor(
    private readonly receiver: Receiver,
    private readonly signal: AbortSignal,
  ) {}

  receive(messages: readonly MessageDataModel[]) {
    for (const message of messages) {
      const row = rowOf(message);
      if (this.signal.aborted) return;
      if (!row) void this.#do(message);
      else if (this.receiver.isHere(message.uuid)) this.#add(row, message);
      else log.warning(`${message.event} is of another meeting`);
    }
  }

  /** Does something between two messages of a row; those that come meanwhile wait. */
  run<T>(row: Row, work: () => Promise<T>): Promise<T> {
    return new Promise((done) => this.#add(row, async () => done(await work())));
  }

  /** Asks for numbered messages that have not come. Answers whether the service tells of them. */
  async fetchMissed(): Promise<boolean> {
    // who is who first, as what is settled may depend on it; before the first number nothing can be missing
    const rows = (['mem_seq', 'seq'] as const).filter((row) => this.last[row] !== undefined);
    const replies = await Promise.all(rows.map((row) => this.#ask(row)));
    for (const reply of replies) if (reply?.ok) this.receive(readMessages(reply.value));
    return replies.every((reply) => !reply || reply.ok || isTemporary(reply.error));
  }

  /** Within `run`: takes the messages up to this number first, which a list has already. */
  async takeUpTo(row: Row, number = 0) {
    const missing = () => number - (this.last[row] ?? number);
    const waiting = this.#waiting[row];
    const isNext = (item?: Item) => typeof item === 'object' && item[row]! <= number;
    while (isNext(waiting[0])) await this.#do(waiting.shift()!, row);
    if (missing() <= 0 || missing() > MOST_MISSING) return;
    const reply = await this.#ask(row);
    for (const message of readMessages(reply?.ok ? reply.value : [])) await this.#do(message, row);
  }

  #ask = (row: Row) =>
    patiently(this.signal, LONGEST_NEWS, () => this.receiver.fetchLost(row, this.last[row]!));

  #add(row: Row, item: Item) {
    this.#waiting[row].push(item);
    void this.#work(row);
  }

  async #work(row: Row) {
    if (this.#working.has(row)) return;
    this.#working.add(row);
    const waiting = this.#waiting[row];
    let began = clock.elapsed();
    while (waiting.length && !this.signal.aborted) {
      const working = this.#do(waiting.shift()!, row);
      if (working instanceof Promise) await working;
      if (clock.elapsed() - began < STRETCH) continue;
      await clock.sleep(0, this.signal);
      began = clock.elapsed();
    }
    this.#working.delete(row);
  }

  /** Whatever goes wrong with one of them harms none of the others. */
  #do(item: Item, row?: Row): unknown {
    const fail = (error: Error) => {
      log.error(`${typeof item === 'function' ? 'loading' : item.event} failed: ${error.message}`);
    };
    try {
      const working = typeof item === 'function' ? item() : this.#take(item, row);
      return working instanceof Promise ? working.catch(fail) : undefined;
    } catch (error) {
      return fail(error as Error);
    }
  }

  #take(message: MessageDataModel, row?: Row): unknown {
    if (!row) return this.receiver.take(message);
    const number = message[row]!;
    const last = this.last[row] ?? number - 1;
    if (number <= last) return undefined;
    if (number > last + 1) return this.#makeUp(row, message, last);
    this.last[row] = number;
    return this.receiver.take(message, row);
  }

  /** Messages before this one are missing. If the service doesn't tell them, it does how everything is now. */
  async #makeUp(row: Row, message: MessageDataModel, last: number) {
    const isLong = message[row]! - last > MOST_MISSING;
    const reply = isLong ? undefined : await this.#ask(row);
    const lost = readMessages(reply?.ok ? reply.value : []).filter((fetched) => (fetched[row] ?? 0) > last);
    log.warning(`${message[row]! - last - 1} messages are missing after ${last}, fetched ${lost.length}`);
    this.last[row] = (lost[0] ?? message)[row]! - 1;
    this.#waiting[row].unshift(...lost, message);
    if (!lost.length) this.receiver.reload(row);
  }
}
