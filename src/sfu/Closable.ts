/** Base class of transports, producers and consumers. They are closed once, directly or together with their owner. */
export abstract class Closable {
  readonly #abortController = new AbortController();
  /** Aborted when this is closed. */
  readonly signal = this.#abortController.signal;

  constructor(abortSignal?: AbortSignal) {
    abortSignal?.addEventListener('abort', () => this.close(), { once: true, signal: this.signal });
  }

  get closed() {
    return this.signal.aborted;
  }

  close() {
    if (this.closed) return;
    this.#abortController.abort();
    this.release();
  }

  /** Releases the resources. Called once. */
  protected abstract release(): void;
}
