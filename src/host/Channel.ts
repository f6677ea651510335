import type { HostEvents } from './protocol';

/** A request that the other side of a channel refused. */
export class PlatformError extends Error {
  override name = 'PlatformError';
  constructor(
    readonly code: string,
    message: string,
    readonly details?: unknown,
  ) {
    super(message);
  }
}

/** What a method of a channel is given, one value or none, and what it answers. */
export type Given<Method> = Method extends (...given: infer Values) => unknown ? Values : never;
export type Answered<Method> = Method extends (...given: never) => infer Value ? Value : never;
type Answer = (method: string, args: unknown) => unknown;
type Listener = (event: never) => void;

/**
 * A named channel between the application and something of the device. The application calls methods with a
 * name and a value; events come back by name and are held until someone listens. `answer` is whoever answers:
 * a module of the web view or the host application.
 */
export class Channel<Methods> {
  #listeners = new Map<string, Set<Listener>>();
  #held = new Map<string, unknown[]>();

  constructor(
    readonly name: string,
    private answer: Answer,
  ) {}

  /** Fails with a `PlatformError` when the other side refuses. */
  async call<Name extends keyof Methods & string>(
    method: Name,
    ...given: Given<Methods[Name]>
  ): Promise<Answered<Methods[Name]>> {
    return (await this.answer(method, given[0])) as Answered<Methods[Name]>;
  }

  /** Asks for something that goes on without an answer, also where nobody answers. */
  tell<Name extends keyof Methods & string>(method: Name, ...given: Given<Methods[Name]>) {
    this.call(method, ...given).catch(() => {});
  }

  /** Listens to one event until `signal` ends; the first listener gets what came before it. */
  on<Name extends keyof HostEvents>(
    event: Name,
    listener: (value: HostEvents[Name]) => void,
    signal?: AbortSignal,
  ) {
    if (signal?.aborted) return;
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(listener as Listener));
    signal?.addEventListener('abort', () => listeners.delete(listener as Listener), { once: true });
    const held = this.#held.get(event) ?? [];
    this.#held.delete(event);
    for (const value of held) listener(value as HostEvents[Name]);
  }

  /** For who answers: announces an event to whoever listens now or first. */
  emit(event: string, value?: unknown) {
    const listeners = this.#listeners.get(event);
    if (listeners) for (const listener of [...listeners]) listener(value as never);
    else this.#held.set(event, [...(this.#held.get(event) ?? []), value]);
  }
}
