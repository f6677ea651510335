import { isTemporary } from '../../api/failures';
import type { Outcome } from '../../api/operation';
import { clock } from '../../core/clock';
import { logger } from '../../core/log';
import { type MessageDataModel, readMessages } from './message';

const log = logger('push');

/** The two rows of numbers of a meeting. */
export type Row = 'seq' | 'mem_seq';

/** Where more is missing than this, everything is loaded anew. */
const MOST_MISSING = 49;
/** What has no number waits no longer than this for what is under way. */
const LONGEST_WAIT = 1000;
/** So many milliseconds at a time go into messages; then the screen has its turn. */
const STRETCH = 16;

/** What to do with message `number` when `last` was the latest one taken; without one it is the first. */
function nextStep(last: number | undefined, number: number): 'take' | 'drop' | 'fetch' | 'reload' {
  if (last === undefined || number === last + 1) return 'take';
  if (number <= last) return 'drop';
  return number - last <= MOST_MISSING ? 'fetch' : 'reload';
}

interface Receiver {
  /** Whether a message of the meeting with this uuid concerns this one. */
  isHere(uuid: string | undefined): boolean;
  /** Applies a message. One without a number has no row. */
  take(message: MessageDataModel, row?: Row): unknown;
  /** Asks for the messages after the number that was taken last. */
  fetchLost(row: Row, last: number): Promise<Outcome<unknown[]>>;
  /** Loads everything anew and sets the number in `last`. */
  reload(row: Row): Promise<unknown>;
}

type Item = MessageDataModel | (() => Promise<unknown>);

/** The row on which a message is numbered, if it is. */
function rowOf({ seq, mem_seq, uuid }: MessageDataModel): Row | undefined {
  if (seq !== undefined && uuid) return 'seq';
  return mem_seq === undefined ? undefined : 'mem_seq';
}

/**
 * The messages of one meeting, taken one at a time and in the order of their numbers: nothing is applied twice, and
 * what is missing is fetched first.
 */
export class Inbox {
  /** The numbers that were taken last. */
  readonly last: Record<Row, number | undefined> = { seq: undefined, mem_seq: undefined };
  #queue: Item[] = [];
  #isWorking = false;
  #isHeldUp = false;

  constructor(
    private readonly receiver: Receiver,
    private readonly signal: AbortSignal,
  ) {}

  receive(messages: readonly MessageDataModel[]) {
    this.#queue.push(...messages);
    if (this.#isHeldUp) this.#letThrough();
    void this.#work();
  }

  /** Does something between two messages; those that come meanwhile wait. */
  run(work: () => Promise<unknown>) {
    this.#queue.push(work);
    void this.#work();
  }

  /** Takes numbered messages that have not come. Answers whether the service tells of them. */
  async catchUp(): Promise<boolean> {
    // who is who first, as what is settled may depend on it; before the first number nothing can be missing
    const rows = (['mem_seq', 'seq'] as const).filter((row) => this.last[row] !== undefined);
    const replies = await Promise.all(rows.map((row) => this.receiver.fetchLost(row, this.last[row]!)));
    for (const reply of replies) if (reply.ok) this.receive(readMessages(reply.value));
    return replies.every((reply) => reply.ok || isTemporary(reply.error));
  }

  /** What has no number and was not taken yet: it goes along to the next room. */
  get rest(): MessageDataModel[] {
    return this.#queue.filter(
      (item) => typeof item === 'object' && rowOf(item) === undefined,
    ) as MessageDataModel[];
  }

  /** What is under way takes long. Until it is done, what has no number waits no more. */
  #letThrough() {
    this.#isHeldUp = true;
    for (const message of this.rest) {
      if (this.signal.aborted) return;
      this.#queue.splice(this.#queue.indexOf(message), 1);
      void this.#do(message);
    }
  }

  async #work() {
    if (this.#isWorking) return;
    this.#isWorking = true;
    let began = clock.elapsed();
    while (this.#queue.length && !this.signal.aborted) {
      const working = this.#do(this.#queue.shift()!);
      if (working instanceof Promise) {
        const done = clock.after(LONGEST_WAIT, () => this.#letThrough(), this.signal);
        await working;
        done();
      }
      this.#isHeldUp = false;
      if (clock.elapsed() - began < STRETCH) continue;
      await clock.sleep(0, this.signal);
      began = clock.elapsed();
    }
    this.#isWorking = false;
  }

  /** Whatever goes wrong with one of them harms none of the others. */
  #do(item: Item): unknown {
    const fail = (error: Error) => {
      log.error(`${typeof item === 'function' ? 'reload' : item.event} failed: ${error.message}`);
    };
    try {
      const working = typeof item === 'function' ? item() : this.#process(item);
      return working instanceof Promise ? working.catch(fail) : undefined;
    } catch (error) {
      return fail(error as Error);
    }
  }

  #process(message: MessageDataModel): unknown {
    const { event, uuid } = message;
    const row = rowOf(message);
    if (!row) return this.receiver.take(message);
    if (!this.receiver.isHere(uuid)) return log.warning(`${event} is of another meeting`);
    const number = message[row]!;
    switch (nextStep(this.last[row], number)) {
      case 'take':
        this.last[row] = number;
        return this.receiver.take(message, row);
      case 'fetch':
        return this.#fetch(row, message);
      case 'reload':
        return this.#reload(row, number);
    }
  }

  async #reload(row: Row, number: number) {
    log.warning(`${number - this.last[row]!} messages are missing, loading everything`);
    await this.receiver.reload(row);
    if (row === 'seq') this.last.seq = Math.max(this.last.seq ?? 0, number);
  }

  async #fetch(row: Row, message: MessageDataModel) {
    const last = this.last[row]!;
    const reply = await this.receiver.fetchLost(row, last);
    if (!reply.ok && isTemporary(reply.error)) throw new Error(`no answer about messages after ${last}`);
    const lost = readMessages(reply.ok ? reply.value : []).filter((fetched) => (fetched[row] ?? 0) > last);
    if (!lost.length) {
      // the service doesn't tell what was missing, but how everything is now
      await this.receiver.take(message, row);
      return this.#reload(row, message[row]!);
    }
    log.warning(`fetched ${lost.length} messages after ${last}`);
    this.last[row] = lost[0]![row]! - 1;
    this.#queue.unshift(...lost, message);
  }
}
