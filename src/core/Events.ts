import { reportError } from './errors';

type Listener<T> = (value: T) => void;

/**
 * Moments, by name. An event comes after the state that it announces has changed; what is true now
 * is a signal and needs no event. A failing listener harms neither the others nor the emitter.
 */
export class Events<Map extends object> {
  #listeners = new Map<keyof Map, Set<{ listener: Listener<never> }>>();

  /** Listens until `abortSignal` ends or the answered function is called. */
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
