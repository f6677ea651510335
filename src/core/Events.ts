import { reportError } from './errors';

type Listener<T> = (value: T) => void;

/**
 * An event emitter. Emit an event after the state has changed. For the state itself, use a signal. If a listener throws,
 * the error is reported, and the other listeners still run.
 */
export class Events<Map extends object> {
  #listeners = new Map<keyof Map, Set<{ listener: Listener<never> }>>();

  /** Adds a listener until `abortSignal` is aborted or the returned function is called. */
  on<Name extends keyof Map>(
    name: Name,
    listener: Listener<Map[Name]>,
    abortSignal?: AbortSignal,
  ): () => void {
    if (abortSignal?.aborted) return () => {};
    const entry = { listener };
    const entries = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, entries.add(entry));
    const stop = () => {
      entries.delete(entry);
      abortSignal?.removeEventListener('abort', stop);
    };
    abortSignal?.addEventListener('abort', stop);
    return stop;
  }

  emit<Name extends keyof Map>(name: Name, ...value: Map[Name] extends undefined ? [] : [Map[Name]]) {
    for (const { listener } of [...(this.#listeners.get(name) ?? [])]) {
      try {
        listener(value[0] as never);
      } catch (error) {
        reportError(error);
      }
    }
  }
}
