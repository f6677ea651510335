import { batch, signal } from '@preact/signals';
import { Attempts, unlessAborted } from './abortSignals';
import type { Result } from './result';

/** Why something did not come, in words for people. */
interface Failure {
  msg: string;
}

interface Source<Row, Reply> {
  /** Asks for one page; they count from 1. */
  load: (page: number) => Promise<Result<Reply, Failure>>;
  rowsOf: (reply: Reply) => readonly Row[] | undefined;
  /** How many pages there are, if the service tells. One that brings nothing new is the last in any case. */
  pagesOf?: (reply: Reply) => number | undefined;
  /** Says whether two rows are the same thing: pages overlap when something was added meanwhile. */
  keyOf: (row: Row) => unknown;
}

/** A list that comes in pages. A page that is asked for is overtaken by whichever is asked for next. */
export class PagedList<Row, Reply = unknown> {
  readonly rows = signal<readonly Row[]>([]);
  /** How many pages are there. While it is 0 nobody knows whether the list is empty. */
  readonly page = signal(0);
  readonly hasMore = signal(true);
  /** The page that is on its way, else 0. */
  readonly loading = signal(0);
  /** Why the last page that was asked for did not come, if so. */
  readonly failure = signal<Failure | undefined>(undefined);
  readonly #loads = new Attempts();
  readonly #looks = new Attempts();

  constructor(private readonly source: Source<Row, Reply>) {}

  /** From the first page on; until that has come, the old rows stay. Answers `false` when it failed. */
  readonly reload = () => this.#load(1);

  /** The one after those that are there, or that one again when it failed. */
  readonly nextPage = async () => {
    if (this.hasMore.value && !this.loading.value) await this.#load(this.page.value + 1);
  };

  /** Another question, such as a new search text: the old rows go at once. */
  readonly restart = () => {
    batch(() => {
      this.rows.value = [];
      this.page.value = 0;
      this.hasMore.value = true;
    });
    return this.reload();
  };

  /**
   * Asks again for all pages that are there, unnoticed: the old rows stay until all have come, and for good when one
   * fails or the list begins anew. A page that is on its way may be older than what is seen now, and comes with them.
   */
  readonly refresh = async () => {
    const attempt = this.#looks.next();
    const replies: Reply[] = [];
    do {
      const reply = await unlessAborted(attempt, this.source.load(replies.length + 1));
      if (!reply?.ok) return;
      replies.push(reply.value);
    } while (replies.length < Math.max(this.page.value, this.loading.value));
    batch(() => {
      this.#loads.end();
      this.loading.value = 0;
      if (!this.page.value) this.failure.value = undefined;
      for (const [at, reply] of replies.entries()) this.#take(at + 1, reply);
    });
  };

  async #load(page: number): Promise<boolean | undefined> {
    const attempt = this.#loads.next();
    if (page === 1) this.#looks.end();
    this.loading.value = page;
    this.failure.value = undefined;
    const reply = await unlessAborted(attempt, this.source.load(page));
    if (!reply) return undefined;
    batch(() => {
      this.loading.value = 0;
      if (!reply.ok) {
        this.failure.value = reply.error;
        return;
      }
      this.#take(page, reply.value);
    });
    return reply.ok;
  }

  #take(page: number, reply: Reply) {
    const rows = this.source.rowsOf(reply) ?? [];
    const pages = this.source.pagesOf?.(reply);
    const before = page > 1 ? this.rows.value : [];
    // one that comes again stays in its place, as it is now
    const byKey = new Map([...before, ...rows].map((row) => [this.source.keyOf(row) ?? row, row]));
    batch(() => {
      this.rows.value = [...byKey.values()];
      this.page.value = page;
      this.hasMore.value = byKey.size > before.length && page < (pages || Infinity);
    });
  }
}
