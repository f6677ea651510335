import { computed, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { onAbort } from './abortSignals';
import { clock } from './clock';
import { logger } from './log';

const log = logger('Navigation');

/**
 * The arguments and the result of each route. Each folder of `screens/` adds its own in `routes.ts`:
 * `declare module '../../core/navigation' { interface Routes { '/Name': { args: {...}; result: ... } } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: other modules add the properties
export interface Routes {}

export type RouteName = keyof Routes & string;
export type ArgsOf<Name> = Name extends keyof Routes
  ? Routes[Name] extends { args: infer A }
    ? A
    : undefined
  : unknown;
export type ResultOf<Name> = Name extends keyof Routes
  ? Routes[Name] extends { result: infer R }
    ? R
    : undefined
  : unknown;
export type Given<A> = undefined extends A ? [given?: A] : [given: A];

export type PageView<Name extends string = string> = ComponentType<{ page: Page<Name> }>;
type Transition = 'none' | 'up' | 'right' | 'panel';

interface PageOptions {
  /**
   * The animation when the page opens, by default `right`. `panel` comes from the right on a pad or a TV, and from the
   * bottom on a phone.
   */
  transition?: Transition;
  /** The page behind it stays visible. */
  overlay?: boolean;
  /** The page is black in all themes. */
  isBlack?: boolean;
  /** An incoming call. Other pages open behind it. */
  isCall?: boolean;
  /** The user fills something in. If a call interrupts that, they return to the page after the meeting. */
  isForm?: boolean;
  /** The page is shared as a video, so it is also rendered while other pages cover it. */
  isCaptured?: boolean;
}

/** Functions that convert the arguments that the host app passes, and the result that it gets. */
interface HostConversion<Name> {
  fromHost?: (args: unknown) => ArgsOf<Name>;
  toHost?: (result: ResultOf<Name>) => unknown;
}

export interface Route extends PageOptions {
  name: string;
  load: () => Promise<{ default: PageView<never> }>;
  fromHost?: (args: unknown) => unknown;
  toHost?: (result: unknown) => unknown;
}

/** Creates a row of the route table. TypeScript verifies that the page accepts the arguments of the route. */
export const route = <Name extends RouteName>(
  name: Name,
  load: () => Promise<{ default: PageView<Name> }>,
  options: PageOptions & HostConversion<Name> = {},
): Route => ({ name, load, ...options }) as Route;

/** An open page. */
export class Page<Name extends string = string> {
  static #lastId = 0;
  readonly id = ++Page.#lastId;
  /** The component, or `undefined` while its code is being loaded. */
  readonly view = signal<PageView<Name> | undefined>(undefined);
  /** Called for a step back while this page is on top. Returns `true` if the page has handled it and stays open. */
  onBack?: () => boolean;
  /** Called by `PageStack` after the first rendering. */
  markRendered!: () => void;
  /** Resolves after the first rendering. Never resolves if the page closes before. */
  readonly rendered = new Promise<void>((resolve) => {
    this.markRendered = resolve;
  });
  readonly #abortController = new AbortController();
  #resolveResult!: (result: ResultOf<Name> | undefined) => void;

  /** Aborted when the page closes. */
  readonly signal = this.#abortController.signal;
  /** Resolves when the page closes. */
  readonly result = new Promise<ResultOf<Name> | undefined>((resolve) => {
    this.#resolveResult = resolve;
  });

  constructor(
    readonly name: Name,
    readonly args: ArgsOf<Name>,
    readonly options: PageOptions = {},
  ) {}

  /** Closes this page. Does nothing if it is closed already, or if it is the only page. */
  close(result?: ResultOf<Name>) {
    const others = stack.value.filter((page) => page !== (this as Page));
    if (this.signal.aborted || !others.length) return;
    stack.value = others;
    this.#abortController.abort();
    this.#resolveResult(result);
  }

  /**
   * Closes this page and those between it and the page with this name. Pages in front of it stay open, for example a
   * meeting that the user has joined while a request was running. Does nothing without a page of this name.
   */
  backTo(name: string) {
    const behind = stack.value.slice(0, stack.value.indexOf(this as Page) + 1);
    const index = behind.map((page) => page.name).lastIndexOf(name);
    if (index >= 0) for (const page of behind.slice(index + 1).reverse()) page.close();
  }
}

const RETRY_DELAY_MS = 3000;

const stack = signal<readonly Page[]>([]);
const routes = new Map<string, Route>();
const backHandlers: (() => boolean)[] = [];
let onLoadFailure: (page: Page) => void = () => {};

const top = () => stack.value[stack.value.length - 1];

/** The loaded components. Their pages open without a delay. */
const loadedViews = new WeakMap<Route['load'], PageView>();

async function loadView(load: Route['load']): Promise<PageView> {
  const view = (await load()).default as PageView;
  loadedViews.set(load, view);
  return view;
}

/** Loads and shows the page's component. If that fails, the page closes, or retries if it is the only one. */
async function showView(page: Page, load: Route['load']) {
  try {
    page.view.value = await loadView(load);
  } catch (error) {
    log.error(`loading ${page.name} failed: ${error}`);
    if (page.signal.aborted) return;
    onLoadFailure(page);
    if (stack.value.length > 1) page.close();
    else clock.after(RETRY_DELAY_MS, () => showView(page, load), page.signal);
  }
}

const isCall = ({ options }: Page) => options.isCall === true;

function push<Name extends string>(
  route: Route,
  args: unknown,
  insert = (page: Page) => [...stack.value, page].sort((one, other) => +isCall(one) - +isCall(other)),
) {
  const { name, load } = route;
  const page = new Page<Name>(name as Name, args as ArgsOf<Name>, route);
  page.view.value = loadedViews.get(load) as PageView<Name> | undefined;
  stack.value = insert(page as Page);
  if (!page.view.value) showView(page as Page, load);
  return page;
}

function findRoute(name: string): Route | undefined {
  return routes.get(name) ?? routes.get(name.replace(/\/$/, ''));
}

function getRoute(name: RouteName): Route {
  const route = findRoute(name);
  if (!route) throw new Error(`there is no route ${name}`);
  return route;
}

/** The stack of open pages. A page is in the stack as soon as it is opened, even if its code is still being loaded. */
export const navigation = {
  pages: stack,
  /** The name of the page on top. */
  current: computed(() => top()?.name),

  /** Adds routes. `handleLoadFailure` is called when the code of a page can't be loaded. */
  use(rows: Route[], handleLoadFailure: (page: Page) => void = () => {}) {
    for (const row of rows) if (!routes.has(row.name)) routes.set(row.name, row);
    onLoadFailure = handleLoadFailure;
  },

  /** Opens a page. Resolves to its result, or to `undefined` if it is closed without one. */
  open: <Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>) =>
    navigation.push(name, ...given).result,

  /** Like `open`, but returns the page. */
  push<Name extends RouteName>(name: Name, ...[given]: Given<ArgsOf<Name>>): Page<Name> {
    return push<Name>(getRoute(name), given);
  },

  /** Opens a page for the host app. Resolves to `undefined` if there is no such route. */
  async openForHost(name: string, args?: unknown): Promise<unknown> {
    const route = findRoute(name);
    if (!route) return log.warning(`the host app has requested the unknown route ${name}`);
    const { fromHost = (given) => given, toHost = (result) => result } = route;
    const result = await push(route, fromHost(args)).result;
    return result === undefined ? undefined : toHost(result);
  },

  /** Loads the code of a page in advance, so that it opens without a network. Resolves to whether that succeeded. */
  prepare: (name: RouteName): Promise<boolean> =>
    loadView(getRoute(name).load).then(
      () => true,
      () => false,
    ),

  /** Opens a page that has no route. */
  show<Name extends string>(name: Name, view: PageView<Name>, options: PageOptions = {}): Page<Name> {
    return push<Name>(
      { name, load: async () => ({ default: view as unknown as PageView<never> }), ...options },
      undefined,
    );
  },

  /** Opens a page and closes all others. */
  replaceAll<Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>): Page<Name> {
    const before = stack.value;
    const page = navigation.push(name, ...given);
    for (const old of [...before].reverse()) old.close();
    return page;
  },

  /**
   * Replaces one page by another. Pages in front of it stay open, and those behind it don't become visible for a
   * moment.
   */
  replace<Name extends RouteName>(
    old: Pick<Page, 'id' | 'close'>,
    name: Name,
    ...[given]: Given<ArgsOf<Name>>
  ): Page<Name> {
    const page = push<Name>({ ...getRoute(name), transition: 'none' }, given, (page) =>
      stack.value.map((other) => (other.id === old.id ? page : other)),
    );
    old.close();
    return page;
  },

  replaceTop<Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>): Page<Name> {
    return navigation.replace(top() as Page, name, ...given);
  },

  /**
   * Closes all pages in front of the one with this name, except incoming calls. Does nothing without a page of this
   * name. A page that goes back itself uses its `backTo`, because this function would also end a running meeting.
   */
  popUntil(name: string) {
    const [front] = stack.value.filter((page) => !isCall(page)).slice(-1);
    front?.backTo(name);
  },

  has: (name: string) => stack.value.some((page) => page.name === name),

  /**
   * Adds a handler for steps back until `abortSignal` is aborted, for overlays that aren't pages. The latest handler is
   * called first, and all of them before the `onBack` of the page. A handler returns `true` if it has handled the step.
   */
  onBack(handler: () => boolean, abortSignal: AbortSignal) {
    backHandlers.push(handler);
    onAbort(abortSignal, () => backHandlers.splice(backHandlers.indexOf(handler), 1));
  },

  /** Goes one step back. If no handler of `onBack` handles the step, the top page closes. The last page stays open. */
  back() {
    if ([...backHandlers].reverse().some((handler) => handler()) || top()?.onBack?.()) return;
    if (stack.value.length > 1) top()?.close();
  },
};
