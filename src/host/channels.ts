import { Channel, PlatformError } from './Channel';
import { HostPort, type MessagePortLike } from './HostPort';

declare global {
  interface Window {
    hostPort?: MessagePortLike;
  }
}

const channels = new Map<string, Channel>();
/** Events for channels that nothing has opened yet. */
const early: { channel: string; event: string; value: unknown }[] = [];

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
        event: (channel, event, value) => {
          const known = channels.get(channel);
          if (known) known.emit(event, value);
          else early.push({ channel, event, value });
        },
      })
    : undefined;

/** Without a host this is a plain browser, and the few things that it can stand in for are answered here. */
export const hasHost = port !== undefined;

/** What the application asked of a host that is not there, for the console. */
export const askedOfHost: { channel: string; method: string; arguments?: unknown }[] = [];

type Substitutes = Record<string, (args: never) => unknown>;

export interface HostChannel extends Channel {
  /** Whether anybody answers this method here; a control that needs one that nobody answers is hidden. */
  answers(method: string): boolean;
}

/** A channel that the host answers; in a plain browser the substitutes do, and the rest fails. */
export function hostChannel(name: string, substitutes: Substitutes = {}): HostChannel {
  const channel = new Channel(name, (method, args) => {
    if (port) return port.call(name, method, args);
    askedOfHost.push({ channel: name, method, arguments: args });
    const substitute = substitutes[method];
    if (!substitute) throw new PlatformError('unanswered', `${name}: nobody answers ${method}`);
    return substitute(args as never);
  });
  channels.set(name, channel);
  for (const { event, value } of early.filter((one) => one.channel === name)) channel.emit(event, value);
  return Object.assign(channel, { answers: (method: string) => hasHost || method in substitutes });
}

const nothing = () => undefined;

/** `?device=phone`, `pad` or `tv` in the address, else what the window looks like. */
function deviceOfWindow(): number {
  const named = ['phone', 'pad', 'tv'].indexOf(new URLSearchParams(location.search).get('device') ?? '');
  return named >= 0 ? named : Number(Math.min(innerWidth, innerHeight) >= 600);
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
