import { logger } from '../core/log';

const log = logger('HostPort');

/** Thrown if the host app has rejected a call. */
export class PlatformError extends Error {
  override name = 'PlatformError';
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** The port that the host app creates in the web view. Its messages are strings. */
export interface MessagePortLike {
  postMessage(text: string): void;
  onmessage: ((event: { data: string }) => void) | null;
}

interface Response {
  id: number;
  result?: unknown;
  error?: { code: string; message: string } | null;
}

/** A call, a response with the `id` of its call, or an event. */
type Message =
  | { id: number; channel: string; method: string; arguments?: unknown }
  | Response
  | { channel: string; event: string; value?: unknown };

interface Handlers {
  /** Carries out a call of the host app. */
  call(method: string, args: unknown): Promise<unknown>;
  event(channel: string, event: string, value: unknown): void;
}

function parse(text: string): Message | undefined {
  try {
    const message = JSON.parse(text);
    return message instanceof Object ? message : undefined;
  } catch {
    return undefined;
  }
}

/** Exchanges calls and responses with the host app, in both directions. */
export class HostPort {
  #lastId = 0;
  #pending = new Map<
    number,
    { resolve: (result: unknown) => void; reject: (error: PlatformError) => void }
  >();

  constructor(
    private port: MessagePortLike,
    private handlers: Handlers,
  ) {
    port.onmessage = ({ data }) => this.#receive(data);
  }

  call(channel: string, method: string, args?: unknown): Promise<unknown> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve, reject });
      this.#send({ id, channel, method, arguments: args });
    });
  }

  #send(message: Message) {
    this.port.postMessage(JSON.stringify(message));
  }

  #receive(text: string) {
    const message = parse(text);
    if (!message) return log.warning('ignoring an invalid message from the host app');
    if ('event' in message) this.handlers.event(message.channel, message.event, message.value);
    else if ('method' in message) this.#handleCall(message.id, message.method, message.arguments);
    else this.#handleResponse(message);
  }

  #handleResponse({ id, result, error }: Response) {
    const call = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) call?.reject(new PlatformError(error.code, error.message));
    else call?.resolve(result ?? null); // some JSON libraries leave out fields that are null
  }

  async #handleCall(id: number, method: string, args: unknown) {
    try {
      this.#send({ id, result: (await this.handlers.call(method, args)) ?? null });
    } catch (error) {
      const code = error instanceof PlatformError ? error.code : 'error';
      this.#send({ id, error: { code, message: String((error as Error)?.message ?? error) } });
    }
  }
}
