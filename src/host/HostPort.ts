import { logger } from '../core/log';

const log = logger('HostPort');

/** A request that the other side refused. */
export class PlatformError extends Error {
  override name = 'PlatformError';
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

/** The port that the host application puts into the web view before the first script. It carries texts. */
export interface MessagePortLike {
  postMessage(text: string): void;
  onmessage: ((event: { data: string }) => void) | null;
}

interface Answer {
  id: number;
  result?: unknown;
  error?: { code: string; message: string } | null;
}

/** What travels on the port, as JSON: a request has a method, its answer the same id. */
type Message =
  | { id: number; channel: string; method: string; arguments?: unknown }
  | Answer
  | { channel: string; event: string; value?: unknown };

interface Incoming {
  /** The host calls a method of the application. */
  call(method: string, args: unknown): Promise<unknown>;
  event(channel: string, event: string, value: unknown): void;
}

function read(text: string): Message | undefined {
  try {
    const message = JSON.parse(text);
    return message instanceof Object ? message : undefined;
  } catch {
    return undefined;
  }
}

/** Requests and answers in both directions over the host's port. */
export class HostPort {
  #last = 0;
  #waiting = new Map<number, { done: (result: unknown) => void; fail: (error: PlatformError) => void }>();

  constructor(
    private port: MessagePortLike,
    private incoming: Incoming,
  ) {
    port.onmessage = ({ data }) => this.#receive(data);
  }

  call(channel: string, method: string, args?: unknown): Promise<unknown> {
    const id = ++this.#last;
    return new Promise((done, fail) => {
      this.#waiting.set(id, { done, fail });
      this.#send({ id, channel, method, arguments: args });
    });
  }

  #send(message: Message) {
    this.port.postMessage(JSON.stringify(message));
  }

  #receive(text: string) {
    const message = read(text);
    if (!message) return log.warning('an unreadable message of the host was skipped');
    if ('event' in message) this.incoming.event(message.channel, message.event, message.value);
    else if ('method' in message) this.#answer(message.id, message.method, message.arguments);
    else this.#settle(message);
  }

  #settle({ id, result, error }: Answer) {
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.fail(new PlatformError(error.code, error.message));
    else waiting?.done(result);
  }

  async #answer(id: number, method: string, args: unknown) {
    try {
      this.#send({ id, result: (await this.incoming.call(method, args)) ?? null });
    } catch (error) {
      const code = error instanceof PlatformError ? error.code : 'error';
      this.#send({ id, error: { code, message: String((error as Error)?.message ?? error) } });
    }
  }
}
