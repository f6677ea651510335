import { computed, signal } from '@preact/signals';
import type { ComponentType } from 'preact';
import { onAbort } from './abortSignals';
import { clock } from './clock';
import { logger } from './log';

const log = logger('Navigation');

/**
 * The routes, what they take and what they answer. Every feature adds its own beside its rows of the table:
 * `declare module '../../core/navigation' { interface Routes { '/Name': { args: {...}; result: ... } } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the features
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

interface Look {
  /** How the page comes in: `panel` is from the right on pad and TV, else from below. */
  transition?: Transition;
  /** The page below stays visible and alive. */
  overlay?: boolean;
  /** Black, whatever the theme is. */
  isBlack?: boolean;
  /** Calls people: what opens meanwhile comes below it, and it stays when that goes. */
  isCall?: boolean;
  /** The user fills something in. If a call interrupts that, they return to the page after the meeting. */
  isForm?: boolean;
  /** Others are sent a film of it: it is drawn behind other pages as well. */
  isFilmed?: boolean;
}

/** The host application speaks in texts: what it gives and gets is translated here. */
interface Translation<Name> {
  fromHost?: (given: unknown) => ArgsOf<Name>;
  toHost?: (result: ResultOf<Name>) => unknown;
}

export interface Route extends Look {
  name: string;
  load: () => Promise<{ default: PageView<never> }>;
  fromHost?: (given: unknown) => unknown;
  toHost?: (result: unknown) => unknown;
}

/** A row of the route table; the name and the page's type must belong together. */
export const route = <Name extends RouteName>(
  name: Name,
  load: () => Promise<{ default: PageView<Name> }>,
  more: Look & Translation<Name> = {},
): Route => ({ name, load, ...more }) as Route;

/** One page of the stack, from its opening to its closing. */
export class Page<Name extends string = string> {
  static #last = 0;
  readonly id = ++Page.#last;
  readonly view = signal<PageView<Name> | undefined>(undefined);
  /** Asked for a step back while this page is on top; answers true when it has dealt with it. */
  onBack?: () => boolean;
  /** For who draws the pages. */
  isDrawn!: () => void;
  /** Once its view stands; a page that goes before it was loaded never gets there. */
  readonly drawn = new Promise<void>((done) => {
    this.isDrawn = done;
  });
  readonly #abortController = new AbortController();
  #answer!: (result: ResultOf<Name> | undefined) => void;

  /** Ends with the page: give it to whatever must not outlive it. */
  readonly signal = this.#abortController.signal;
  /** What the page was closed with. */
  readonly result = new Promise<ResultOf<Name> | undefined>((answer) => {
    this.#answer = answer;
  });

  constructor(
    readonly name: Name,
    readonly args: ArgsOf<Name>,
    readonly transition: Transition,
    readonly overlay: boolean,
    readonly isBlack = false,
    readonly isCall = false,
    readonly isFilmed = false,
    readonly isForm = false,
  ) {}

  /** Closes this page and no other, once; the last one stays. */
  close(result?: ResultOf<Name>) {
    const others = stack.value.filter((page) => page !== (this as Page));
    if (this.signal.aborted || !others.length) return;
    stack.value = others;
    this.#abortController.abort();
    this.#answer(result);
  }
}

const RETRY = 3000;

const stack = signal<readonly Page[]>([]);
const table = new Map<string, Route>();
const layers: (() => boolean)[] = [];
let onLoadFailure: (page: Page) => void = () => {};

const top = () => stack.value[stack.value.length - 1];

/** What was loaded once stands at once. */
const loaded = new WeakMap<Route['load'], PageView>();

async function viewOf(load: Route['load']): Promise<PageView> {
  const view = (await load()).default as PageView;
  loaded.set(load, view);
  return view;
}

/** Puts the page's view into its place once it is loaded; the last page is tried again until it is. */
async function fill(page: Page, load: Route['load']) {
  try {
    page.view.value = await viewOf(load);
  } catch (error) {
    log.error(`${page.name} could not be loaded: ${error}`);
    if (page.signal.aborted) return;
    onLoadFailure(page);
    if (stack.value.length > 1) page.close();
    else clock.after(RETRY, () => fill(page, load), page.signal);
  }
}

function push<Name extends string>(
  { name, load, transition = 'right', overlay = false, isBlack, isCall, isFilmed, isForm }: Route,
  given: unknown,
  put = (page: Page) => [...stack.value, page].sort((one, other) => +one.isCall - +other.isCall),
) {
  const args = given as ArgsOf<Name>;
  const page = new Page(name as Name, args, transition, overlay, isBlack, isCall, isFilmed, isForm);
  page.view.value = loaded.get(load) as PageView<Name> | undefined;
  stack.value = put(page as Page);
  if (!page.view.value) fill(page as Page, load);
  return page;
}

function find(name: string): Route | undefined {
  return table.get(name) ?? table.get(name.replace(/\/$/, ''));
}

function need(name: RouteName): Route {
  const row = find(name);
  if (!row) throw new Error(`no route ${name}`);
  return row;
}

/**
 * The stack of pages. It changes at once; a page whose code still loads fills its place later, or never.
 */
export const navigation = {
  pages: stack,
  /** The name of the page on top. */
  current: computed(() => top()?.name),

  use(rows: Route[], whenNotLoaded: (page: Page) => void = () => {}) {
    for (const row of rows) if (!table.has(row.name)) table.set(row.name, row);
    onLoadFailure = whenNotLoaded;
  },

  /** Opens a page over the others and answers its result, or nothing when it was closed without one. */
  open: <Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>) =>
    navigation.push(name, ...given).result,

  /** Like `open`, for who needs the page itself. */
  push<Name extends RouteName>(name: Name, ...[given]: Given<ArgsOf<Name>>): Page<Name> {
    return push<Name>(need(name), given);
  },

  /** Opens a route that the host names; one that does not exist is logged and ignored. */
  async openForHost(name: string, given?: unknown): Promise<unknown> {
    const row = find(name);
    if (!row) return log.warning(`the host asked for the unknown route ${name}`);
    const { fromHost = (args) => args, toHost = (result) => result } = row;
    const result = await push(row, fromHost(given)).result;
    return result === undefined ? undefined : toHost(result);
  },

  /** Loads a page's code before it is needed: later there may be no network. Answers whether it has come. */
  prepare: (name: RouteName): Promise<boolean> =>
    viewOf(need(name).load).then(
      () => true,
      () => false,
    ),

  /** Opens a page that is not in the table. */
  show<Name extends string>(name: Name, view: PageView<Name>, look: Look = {}): Page<Name> {
    return push<Name>(
      { name, load: async () => ({ default: view as unknown as PageView<never> }), ...look },
      undefined,
    );
  },

  /** Puts a page in the place of all others. */
  replaceAll<Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>): Page<Name> {
    const before = stack.value;
    const page = navigation.push(name, ...given);
    for (const old of [...before].reverse()) old.close();
    return page;
  },

  /** Puts a page in the place of another; what lies above stays, and nothing below comes in sight on the way. */
  replace<Name extends RouteName>(
    old: Pick<Page, 'id' | 'close'>,
    name: Name,
    ...[given]: Given<ArgsOf<Name>>
  ): Page<Name> {
    const page = push<Name>({ ...need(name), transition: 'none' }, given, (page) =>
      stack.value.map((other) => (other.id === old.id ? page : other)),
    );
    old.close();
    return page;
  },

  replaceTop<Name extends RouteName>(name: Name, ...given: Given<ArgsOf<Name>>): Page<Name> {
    return navigation.replace(top() as Page, name, ...given);
  },

  /** Closes everything above the topmost page of this name but a call; without one, nothing. */
  popUntil(name: string) {
    const at = stack.value.map((page) => page.name).lastIndexOf(name);
    if (at < 0) return;
    const above = stack.value.slice(at + 1).filter(({ isCall }) => !isCall);
    for (const page of above.reverse()) page.close();
  },

  has: (name: string) => stack.value.some((page) => page.name === name),

  /**
   * Something above the pages takes part in the back chain until `abortSignal` ends: asked before the pages,
   * the newest first. Answers true when it has dealt with the step.
   */
  onBack(handler: () => boolean, abortSignal: AbortSignal) {
    layers.push(handler);
    onAbort(abortSignal, () => layers.splice(layers.indexOf(handler), 1));
  },

  /** One step back, from wherever it was asked for. The first that deals with it wins; the last page never closes. */
  back() {
    if ([...layers].reverse().some((handler) => handler()) || top()?.onBack?.()) return;
    if (stack.value.length > 1) top()?.close();
  },
};
