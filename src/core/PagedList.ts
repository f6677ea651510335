import { batch, signal } from '@preact/signals';
import { Attempts, unlessAborted } from './abortSignals';
import type { Result } from './result';

/** An error with a message for the user. */
interface Failure {
  msg: string;
}

interface Source<Row, Reply> {
  /** Requests a page. The first one is 1. */
  load: (page: number) => Promise<Result<Reply, Failure>>;
  rowsOf: (reply: Reply) => readonly Row[] | undefined;
  /**
   * Returns the number of pages if the service sends it. Without it, the list ends at the first page without new rows.
   */
  pagesOf?: (reply: Reply) => number | undefined;
  /** Identifies a row, because pages overlap if the service adds rows between two requests. */
  keyOf: (row: Row) => unknown;
}

/** A list that is loaded page by page. A request for another page replaces the one that is running. */
export class PagedList<Row, Reply = unknown> {
  readonly rows = signal<readonly Row[]>([]);
  /** The number of loaded pages. While it is 0, it is unknown whether the list is empty. */
  readonly page = signal(0);
  readonly hasMore = signal(true);
  /** The page that is being loaded, or 0. */
  readonly loading = signal(0);
  /** The error of the last request, if it failed. */
  readonly failure = signal<Failure | undefined>(undefined);
  readonly #loads = new Attempts();
  readonly #refreshes = new Attempts();

  constructor(private readonly source: Source<Row, Reply>) {}

  /** Starts again with the first page. The old rows stay until it is loaded. Resolves to `false` if that fails. */
  readonly reload = () => this.#load(1);

  /** Loads the next page. After an error, it loads the same page again. */
  readonly nextPage = async () => {
    if (this.hasMore.value && !this.loading.value) await this.#load(this.page.value + 1);
  };

  /** Loads another list, for example after a new search text. Removes the old rows at once. */
  readonly restart = () => {
    batch(() => {
      this.rows.value = [];
      this.page.value = 0;
      this.hasMore.value = true;
    });
    return this.reload();
  };

  /**
   * Loads all loaded pages again in the background. The old rows stay until all pages have arrived. They also stay if
   * one fails, or if the list is reloaded in the meantime. A page that is being loaded is requested again as well,
   * because its response may be older. Resolves like `reload`.
   */
  readonly refresh = async (): Promise<boolean | undefined> => {
    const attempt = this.#refreshes.next();
    const replies: Reply[] = [];
    do {
      const reply = await unlessAborted(attempt, this.source.load(replies.length + 1));
      if (!reply?.ok) return reply?.ok;
      replies.push(reply.value);
    } while (replies.length < Math.max(this.page.value, this.loading.value));
    batch(() => {
      this.#loads.end();
      this.loading.value = 0;
      if (!this.page.value) this.failure.value = undefined;
      for (const [index, reply] of replies.entries()) this.#apply(index + 1, reply);
    });
    return true;
  };

  async #load(page: number): Promise<boolean | undefined> {
    const attempt = this.#loads.next();
    if (page === 1) this.#refreshes.end();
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
      this.#apply(page, reply.value);
    });
    return reply.ok;
  }

  #apply(page: number, reply: Reply) {
    const rows = this.source.rowsOf(reply) ?? [];
    const pages = this.source.pagesOf?.(reply);
    const before = page > 1 ? this.rows.value : [];
    // A row that is already in the list keeps its position, with the new content.
    const byKey = new Map([...before, ...rows].map((row) => [this.source.keyOf(row) ?? row, row]));
    batch(() => {
      this.rows.value = [...byKey.values()];
      this.page.value = page;
      this.hasMore.value = byKey.size > before.length && page < (pages || Infinity);
    });
  }
}
