import { onAbort } from '../core/abortSignals';
import { reportError } from '../core/errors';
import { loadWithRetry } from '../core/loadWithRetry';
import { navigation } from '../core/navigation';
import { answerHostWith, application, hasHostApp } from './channels';
import { openOverHostApp } from './hostScreen';
import type { ApplicationMethods, PageMethods } from './protocol';

/** How the host moves through the application. */
const moves: Pick<ApplicationMethods, 'systemBack' | 'openRoute'> = {
  systemBack: () => navigation.back(),
  openRoute: ({ name, arguments: args }) => openOverHostApp(String(name), args),
};

export type OwnMethods = Omit<ApplicationMethods, keyof typeof moves>;
let ownMethods = async (): Promise<Partial<OwnMethods>> => ({});

const find = (methods: object, name: string): ((args: unknown) => unknown) | undefined =>
  new Map(Object.entries(methods)).get(name);

type Handlers = Partial<PageMethods>;
const registered: Handlers[] = [];

/** Calls between the application and the host application, in both directions. */
export const methodChannelManager = {
  /** The host shows its home screen; the application goes on in the background. */
  goToBackground: () => application.tell('android/back/desktop'),

  /** Takes calls of the host by method until `abortSignal` ends. */
  handle(methods: Handlers, abortSignal: AbortSignal) {
    registered.push(methods);
    onAbort(abortSignal, () => registered.splice(registered.indexOf(methods), 1));
  },

  /**
   * One call of the host: answered by the application's own methods, else passed to every screen that handles
   * it, the earliest first, and answered with nothing. A page that was opened a moment ago gets it once it stands.
   */
  async platformCallHandler(method: string, args: unknown): Promise<unknown> {
    const own = find(moves, method) ?? find(await ownMethods(), method);
    if (own) return own(args);
    const told = new Set<Handlers>();
    const tell = () => {
      for (const methods of registered.filter((one) => !told.has(one))) {
        told.add(methods);
        try {
          find(methods, method)?.(args);
        } catch (error) {
          reportError(error);
        }
      }
    };
    tell();
    for (const { rendered } of navigation.pages.value) void rendered.then(tell);
    return undefined;
  },

  /** From now on calls of the host are answered; `load` brings the application's own methods. */
  start(load: () => Promise<OwnMethods>) {
    ownMethods = () => loadWithRetry(load);
    /** A host will call, and then there may be no network. */
    if (hasHostApp) void ownMethods();
    answerHostWith(methodChannelManager.platformCallHandler);
  },
};
