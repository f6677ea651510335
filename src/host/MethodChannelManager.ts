import { reportError } from '../core/errors';
import { atEnd } from '../core/lifetime';
import { untilLoaded } from '../core/loading';
import { logger } from '../core/log';
import { navigation } from '../core/navigation';
import { userDefault } from '../core/UserDefault';
import { answerHostWith, application, hasHost } from './channels';

type Handler = (args: never) => unknown;
export type HostMethods = Record<string, Handler>;

/** How the host moves through the application. */
const moves: HostMethods = {
  systemBack: () => navigation.back(),
  openRoute({ name, arguments: args }: { name: string; arguments?: unknown }) {
    if (!userDefault.isFirstStart.value) return navigation.openForHost(String(name), args);
    return logger('HostChannel').warning(`${name} was not opened: the privacy terms come first`);
  },
};

let ownMethods = async (): Promise<HostMethods> => ({});
const registered: HostMethods[] = [];

/** Calls between the application and the host application, in both directions. */
export const methodChannelManager = {
  appToNativeWithParams: ((method, ...given) =>
    application.call(method, ...given)) as typeof application.call,

  /** The host shows its home screen; the application goes on in the background. */
  goToBackground: () => application.tell('android/back/desktop'),

  /** Takes calls of the host by method until `signal` ends. */
  handle(methods: HostMethods, signal: AbortSignal) {
    registered.push(methods);
    atEnd(signal, () => registered.splice(registered.indexOf(methods), 1));
  },

  /**
   * One call of the host: answered by the application's own methods, else passed to every screen that handles
   * it, the earliest first, and answered with nothing. A page that was opened a moment ago gets it once it stands.
   */
  async platformCallHandler(method: string, args: unknown): Promise<unknown> {
    const find = (methods: HostMethods) => new Map(Object.entries(methods)).get(method);
    const own = find(moves) ?? find(await ownMethods());
    if (own) return own(args as never);
    const told = new Set<HostMethods>();
    const tell = () => {
      for (const methods of registered.filter((one) => !told.has(one))) {
        told.add(methods);
        try {
          methods[method]?.(args as never);
        } catch (error) {
          reportError(error);
        }
      }
    };
    tell();
    for (const { drawn } of navigation.pages.value) void drawn.then(tell);
    return undefined;
  },

  /** From now on calls of the host are answered; `load` brings the application's own methods. */
  start(load: () => Promise<HostMethods>) {
    ownMethods = () => untilLoaded(load);
    /** A host will call, and then there may be no network. */
    if (hasHost) void ownMethods();
    answerHostWith(methodChannelManager.platformCallHandler);
  },
};
