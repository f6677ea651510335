import type { DeviceClass } from '../core/screen';
import { type Answered, Channel, type Given, PlatformError } from './Channel';
import { HostPort, type MessagePortLike } from './HostPort';
import type { HostChannels } from './protocol';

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

/** Calls of the host come from its port only, never from a window message. */
const port =
  typeof window !== 'undefined' && window.hostPort
    ? new HostPort(window.hostPort, {
        call: (_, method, args) => callOfHost(method, args),
        event: (channel, event, value) => named(channel).emit(event, value),
      })
    : undefined;

/** Without a host this is a plain browser, and the few things that it can stand in for are answered here. */
export const hasHost = port !== undefined;

/** What the application asked of a host that is not there, for the console. */
export const askedOfHost: { channel: string; method: string; arguments?: unknown }[] = [];

type Substitutes<Methods> = {
  [Name in keyof Methods]?: (
    ...given: Given<Methods[Name]>
  ) => Answered<Methods[Name]> | Promise<Answered<Methods[Name]>>;
};

class HostChannel<Methods> extends Channel<Methods> {
  readonly substitutes: Substitutes<Methods> = {};

  /** Whether anybody answers this method here; a control that needs one that nobody answers is hidden. */
  answers = (method: keyof Methods) => hasHost || method in this.substitutes;
}

type AnyChannel = HostChannel<Record<string, (args: unknown) => unknown>>;
const channels = new Map<string, AnyChannel>();

function named(name: string): AnyChannel {
  const known = channels.get(name);
  if (known) return known;
  const channel: AnyChannel = new HostChannel(name, (method, args) => {
    if (port) return port.call(name, method, args);
    askedOfHost.push({ channel: name, method, arguments: args });
    const substitute = channel.substitutes[method];
    if (!substitute) throw new PlatformError('unanswered', `${name}: nobody answers ${method}`);
    return substitute(args);
  });
  channels.set(name, channel);
  return channel;
}

/**
 * A channel that the host answers; in a plain browser the substitutes do, and the rest fails. Each place that uses a
 * channel brings those for what it calls.
 */
export function hostChannel<Name extends keyof HostChannels>(
  name: Name,
  substitutes: Substitutes<HostChannels[Name]> = {},
) {
  const channel = named(name);
  Object.assign(channel.substitutes, substitutes);
  return channel as unknown as HostChannel<HostChannels[Name]>;
}

const nothing = () => undefined;

/** `?device=phone`, `pad` or `tv` in the address, else what the window looks like. */
function deviceOfWindow(): DeviceClass {
  const named = ['phone', 'pad', 'tv'].indexOf(new URLSearchParams(location.search).get('device') ?? '');
  return (named >= 0 ? named : Number(Math.min(innerWidth, innerHeight) >= 600)) as DeviceClass;
}

/** The host application's own methods. */
export const application = hostChannel('application', {
  checkDevice: deviceOfWindow,
  'android/back/desktop': nothing,
  back: nothing,
});

export const crashReports = hostChannel('crashReports', {
  initBugly: () => JSON.stringify({ message: '', appId: '', isSuccess: true }),
  setUserId: nothing,
  putUserData: nothing,
  postCatchedException: nothing,
});
