import type { Schema } from '../api/records/record';
import { clock } from '../core/clock';
import { logger } from '../core/log';
import type { DeviceClass } from '../core/screen';
import { HostPort, type MessagePortLike, PlatformError } from './HostPort';
import type { HostChannels, HostEvents } from './protocol';
import { resultSchemas } from './resultSchemas';

const log = logger('HostChannel');
const RESPONSE_TIMEOUT_MS = 1000;

declare global {
  interface Window {
    hostPort?: MessagePortLike;
  }
}

type CallHandler = (method: string, args: unknown) => Promise<unknown>;
/** Sets the function that carries out the host app's calls. Earlier calls wait for it. */
export let handleCallsWith: (handler: CallHandler) => void;
const callHandler = new Promise<CallHandler>((resolve) => {
  handleCallsWith = resolve;
});
/** Carries out a call of the host app. */
export const handleCall: CallHandler = async (method, args) => (await callHandler)(method, args);

/** The calls that a host app would have received, in a browser without one. The host console shows them. */
export const simulatedCalls: { channel: string; method: string; arguments?: unknown }[] = [];

const MAX_ENTRIES = 2000;
/** Adds an entry to a log in memory, and removes the oldest ones if there are too many. */
export function addToLog<T>(log: T[], entry: T) {
  log.push(entry);
  if (log.length > MAX_ENTRIES) log.splice(0, MAX_ENTRIES / 2);
}

/** The arguments of a method: one or none. */
export type Given<Method> = Method extends (...given: infer Values) => unknown ? Values : never;
type ResultOf<Method> = Method extends (...given: never) => infer Value ? Value : never;

type Substitutes<Methods> = {
  [Name in keyof Methods]?: (
    ...given: Given<Methods[Name]>
  ) => ResultOf<Methods[Name]> | Promise<ResultOf<Methods[Name]>>;
};

/** Calls methods of the host app and receives its events. */
class Channel<Methods> {
  /** The functions that are called instead of the host app's methods in a browser without a host app. */
  readonly substitutes: Substitutes<Methods> = {};
  #listeners = new Map<string, (value: never) => void>();
  /** Events that arrived before their listener was set. */
  #early = new Map<string, unknown[]>();

  constructor(private name: keyof HostChannels) {}

  /** Whether the method can be called. In a browser without a host app, that needs a substitute. */
  supports(method: keyof Methods) {
    return hasHostApp || method in this.substitutes;
  }

  /** Throws if the host app rejects the call, or if its result has the wrong type. */
  async call<Name extends keyof Methods & string>(
    method: Name,
    ...given: Given<Methods[Name]>
  ): Promise<ResultOf<Methods[Name]>> {
    if (port) return this.#verify(method, await port.call(this.name, method, given[0]));
    addToLog(simulatedCalls, { channel: this.name, method, arguments: given[0] });
    const substitute = this.substitutes[method];
    if (!substitute) throw new PlatformError('unsupported', `a browser has no ${this.name}.${method}`);
    return substitute(...given);
  }

  /** Calls a method and waits until it has finished or failed, but for a second at most. */
  async callAndWait<Name extends keyof Methods & string>(method: Name, ...given: Given<Methods[Name]>) {
    await Promise.race([this.call(method, ...given).catch(() => {}), clock.sleep(RESPONSE_TIMEOUT_MS)]);
  }

  #verify<Name extends keyof Methods & string>(method: Name, result: unknown) {
    const schemas: { [method: string]: Schema<unknown> } = resultSchemas[this.name];
    const schema = schemas[method];
    try {
      return (schema ? schema.read(result) : result) as ResultOf<Methods[Name]>;
    } catch (error) {
      log.warning(`invalid result of ${this.name}.${method}: ${(error as Error).message}`);
      throw error;
    }
  }

  /** Calls a method without waiting. Ignores errors. */
  tell<Name extends keyof Methods & string>(method: Name, ...given: Given<Methods[Name]>) {
    this.call(method, ...given).catch(() => {});
  }

  /** Sets the only listener for an event. It also gets the events that have arrived before. */
  on<Name extends keyof HostEvents>(event: Name, listener: (value: HostEvents[Name]) => void) {
    this.#listeners.set(event, listener);
    const early = this.#early.get(event) ?? [];
    this.#early.delete(event);
    for (const value of early) listener(value as HostEvents[Name]);
  }

  /** Passes an event of the host app to its listener. */
  emit(event: string, value?: unknown) {
    const listener = this.#listeners.get(event);
    if (listener) listener(value as never);
    else this.#early.set(event, [...(this.#early.get(event) ?? []), value]);
  }
}

const channels = new Map<string, Channel<object>>();

function getChannel(name: keyof HostChannels): Channel<object> {
  const channel = channels.get(name) ?? new Channel<object>(name);
  channels.set(name, channel);
  return channel;
}

/** The host app's calls only come through this port, never through `window.postMessage`. */
const port =
  typeof window !== 'undefined' && window.hostPort
    ? new HostPort(window.hostPort, {
        call: handleCall,
        event: (channel, event, value) => getChannel(channel as keyof HostChannels).emit(event, value),
      })
    : undefined;

/** Whether the application runs in the web view of a host app, not in a plain browser. */
export const hasHostApp = port !== undefined;

/**
 * Opens a channel. Without a host app, `substitutes` are called instead of its methods, and all other calls are
 * rejected.
 */
export function hostChannel<Name extends keyof HostChannels>(
  name: Name,
  substitutes: Substitutes<HostChannels[Name]> = {},
) {
  const channel = getChannel(name) as unknown as Channel<HostChannels[Name]>;
  Object.assign(channel.substitutes, substitutes);
  return channel;
}

/**
 * Without a host app, the device class is the one in `?device=phone`, `pad` or `tv`, or depends on the width. The
 * height of the window doesn't count, because the on-screen keyboard changes it.
 */
function deviceClassOfWindow(): DeviceClass {
  const index = ['phone', 'pad', 'tv'].indexOf(new URLSearchParams(location.search).get('device') ?? '');
  const isWide = Math.min(innerWidth, screen.width, screen.height) >= 600;
  return (index >= 0 ? index : Number(isWide)) as DeviceClass;
}

export const application = hostChannel('application', { checkDevice: deviceClassOfWindow });
