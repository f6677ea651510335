import { onAbort } from '../core/abortSignals';
import { reportError } from '../core/errors';
import { loadWithRetry } from '../core/loadWithRetry';
import { navigation } from '../core/navigation';
import { application, handleCallsWith, hasHostApp } from './channels';
import { openOverHostApp } from './hostScreen';
import type { ApplicationMethods, PageMethods } from './protocol';

/** These methods work before `hostMethods.ts` is loaded. */
const navigationMethods: Pick<ApplicationMethods, 'systemBack' | 'openRoute'> = {
  systemBack: () => navigation.back(),
  openRoute: ({ name, arguments: args }) => openOverHostApp(String(name), args),
};

export type HostMethods = Omit<ApplicationMethods, keyof typeof navigationMethods>;
let loadHostMethods = async (): Promise<Partial<HostMethods>> => ({});

/** Uses a `Map`, so that the host app can't call methods that all objects have, such as `toString`. */
const findMethod = (methods: object, name: string): ((args: unknown) => unknown) | undefined =>
  new Map(Object.entries(methods)).get(name);

type Handlers = Partial<PageMethods>;
const pageHandlers: Handlers[] = [];

/** Handles the calls of the host app. */
export const methodChannelManager = {
  /** Shows the device's home screen. The application continues in the background. */
  goToBackground: () => application.tell('android/back/desktop'),

  /** Handles the host app's calls of these methods until `abortSignal` is aborted. */
  handle(methods: Handlers, abortSignal: AbortSignal) {
    pageHandlers.push(methods);
    onAbort(abortSignal, () => pageHandlers.splice(pageHandlers.indexOf(methods), 1));
  },

  /**
   * Carries out a call of the host app. A method that isn't in `hostMethods.ts` is for open pages: each page that
   * handles it gets the call once, and there is no result. A page that is still being loaded gets the call after that.
   */
  async platformCallHandler(method: string, args: unknown): Promise<unknown> {
    const run = findMethod(navigationMethods, method) ?? findMethod(await loadHostMethods(), method);
    if (run) return run(args);
    const called = new Set<Handlers>();
    const passToPages = () => {
      for (const methods of pageHandlers.filter((one) => !called.has(one))) {
        called.add(methods);
        try {
          findMethod(methods, method)?.(args);
        } catch (error) {
          reportError(error);
        }
      }
    };
    passToPages();
    for (const { rendered } of navigation.pages.value) void rendered.then(passToPages);
    return undefined;
  },

  /** Starts to handle calls. `load` loads `hostMethods.ts`. */
  start(load: () => Promise<HostMethods>) {
    loadHostMethods = () => loadWithRetry(load);
    // Loads them in advance, because there may be no network when the host app calls.
    if (hasHostApp) void loadHostMethods();
    handleCallsWith(methodChannelManager.platformCallHandler);
  },
};
