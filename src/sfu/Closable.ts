/** Something that is open until it is closed, by itself or with its owner, once and for good. */
export abstract class Closable {
  readonly #end = new AbortController();
  /** Ends with it. */
  readonly signal = this.#end.signal;

  constructor(abortSignal?: AbortSignal) {
    abortSignal?.addEventListener('abort', () => this.close(), { once: true, signal: this.signal });
  }

  get closed() {
    return this.signal.aborted;
  }

  close() {
    if (this.closed) return;
    this.#end.abort();
    this.release();
  }

  /** Gives back what it holds. */
  protected abstract release(): void;
}
