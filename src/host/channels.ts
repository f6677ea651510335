import type { Schema } from '../api/records/record';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import type { DeviceClass } from '../core/screen';
import { answers } from './answers';
import { HostPort, type MessagePortLike, PlatformError } from './HostPort';
import type { HostChannels, HostEvents } from './protocol';

const log = logger('HostChannel');
const ANSWER_TIMEOUT_MS = 1000;

declare global {
  interface Window {
    hostPort?: MessagePortLike;
  }
}

type AnswerHost = (method: string, args: unknown) => Promise<unknown>;
/** Takes every call that the host makes, once the application has started; until then they wait. */
export let answerHostWith: (answer: AnswerHost) => void;
const answering = new Promise<AnswerHost>((take) => {
  answerHostWith = take;
});
export const callOfHost: AnswerHost = async (method, args) => (await answering)(method, args);

/** What the application asked of a host that is not there, for the console. */
export const askedOfHost: { channel: string; method: string; arguments?: unknown }[] = [];

const KEPT = 2000;
/** Adds to a list of which only the latest entries matter. */
export function keep<T>(list: T[], entry: T) {
  list.push(entry);
  if (list.length > KEPT) list.splice(0, KEPT / 2);
}

/** What a method of a channel is given, one value or none, and what it answers. */
export type Given<Method> = Method extends (...given: infer Values) => unknown ? Values : never;
type Answered<Method> = Method extends (...given: never) => infer Value ? Value : never;

type Substitutes<Methods> = {
  [Name in keyof Methods]?: (
    ...given: Given<Methods[Name]>
  ) => Answered<Methods[Name]> | Promise<Answered<Methods[Name]>>;
};

/** Calls methods of the host by name, with one value or none, and hears of its events. */
class Channel<Methods> {
  readonly substitutes: Substitutes<Methods> = {};
  #listeners = new Map<string, (value: never) => void>();
  #held = new Map<string, unknown[]>();

  constructor(private name: keyof HostChannels) {}

  /** Whether anybody answers this method here; a control that needs one that nobody answers is hidden. */
  answers(method: keyof Methods) {
    return hasHostApp || method in this.substitutes;
  }

  /** Fails when the host refuses, or answers something else than the protocol says. */
  async call<Name extends keyof Methods & string>(
    method: Name,
    ...given: Given<Methods[Name]>
  ): Promise<Answered<Methods[Name]>> {
    if (port) return this.#read(method, await port.call(this.name, method, given[0]));
    keep(askedOfHost, { channel: this.name, method, arguments: given[0] });
    const substitute = this.substitutes[method];
    if (!substitute) throw new PlatformError('unanswered', `${this.name}: nobody answers ${method}`);
    return substitute(...given);
  }

  /** The same for who goes on whatever the host says, also when it says nothing. */
  async settled<Name extends keyof Methods & string>(method: Name, ...given: Given<Methods[Name]>) {
    await Promise.race([this.call(method, ...given).catch(() => {}), clock.sleep(ANSWER_TIMEOUT_MS)]);
  }

  #read<Name extends keyof Methods & string>(method: Name, answer: unknown) {
    const kinds: { [method: string]: Schema<unknown> } = answers[this.name];
    const kind = kinds[method];
    try {
      return (kind ? kind.read(answer) : answer) as Answered<Methods[Name]>;
    } catch (error) {
      log.warning(`${this.name}: ${method} was answered with ${(error as Error).message}`);
      throw error;
    }
  }

  /** Asks for something that goes on without an answer, also where nobody answers. */
  tell<Name extends keyof Methods & string>(method: Name, ...given: Given<Methods[Name]>) {
    this.call(method, ...given).catch(() => {});
  }

  /** Takes an event, in one place only; also what came before. */
  on<Name extends keyof HostEvents>(event: Name, listener: (value: HostEvents[Name]) => void) {
    this.#listeners.set(event, listener);
    const held = this.#held.get(event) ?? [];
    this.#held.delete(event);
    for (const value of held) listener(value as HostEvents[Name]);
  }

  /** The host tells of something. */
  emit(event: string, value?: unknown) {
    const listener = this.#listeners.get(event);
    if (listener) listener(value as never);
    else this.#held.set(event, [...(this.#held.get(event) ?? []), value]);
  }
}

const channels = new Map<string, Channel<object>>();

function named(name: keyof HostChannels): Channel<object> {
  const channel = channels.get(name) ?? new Channel<object>(name);
  channels.set(name, channel);
  return channel;
}

/** Calls of the host come from its port only, never from a window message. */
const port =
  typeof window !== 'undefined' && window.hostPort
    ? new HostPort(window.hostPort, {
        call: callOfHost,
        event: (channel, event, value) => named(channel as keyof HostChannels).emit(event, value),
      })
    : undefined;

/** Without a host this is a plain browser, and the few things that it can stand in for are answered here. */
export const hasHostApp = port !== undefined;

/**
 * A channel that the host answers; in a plain browser the substitutes do, and the rest fails. Each place that waits for
 * an answer brings those for what it calls.
 */
export function hostChannel<Name extends keyof HostChannels>(
  name: Name,
  substitutes: Substitutes<HostChannels[Name]> = {},
) {
  const channel = named(name) as unknown as Channel<HostChannels[Name]>;
  Object.assign(channel.substitutes, substitutes);
  return channel;
}

/**
 * `?device=phone`, `pad` or `tv` in the address, else what the window looks like: how high it is tells nothing, since an
 * on-screen keyboard takes half of that.
 */
function deviceOfWindow(): DeviceClass {
  const named = ['phone', 'pad', 'tv'].indexOf(new URLSearchParams(location.search).get('device') ?? '');
  const isWide = Math.min(innerWidth, screen.width, screen.height) >= 600;
  return (named >= 0 ? named : Number(isWide)) as DeviceClass;
}

/** The host application's own methods. */
export const application = hostChannel('application', { checkDevice: deviceOfWindow });
