import { computed, signal } from '@preact/signals';
import { AppConfig } from '../../../core/AppConfig';
import { Attempts, onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';

/**
 * A call to the whiteboard page: a function of its `mvWhiteBoard`, or one of two requests that `bridge.ts` handles
 * itself. "frame" returns an image for the shared video, "picture" one to save.
 */
export interface BoardCall {
  name:
    | 'setBackgroundColor'
    | 'setPaintColor'
    | 'setOptions'
    | 'setDrawingTool'
    | 'clear'
    | 'changeObject'
    | 'frame'
    | 'picture';
  text?: string;
}

interface BoardEvents {
  /** The page has loaded and has its default settings. Emitted again after each reload. */
  ready: undefined;
  /** The page didn't respond in time, or can't be captured. */
  failed: undefined;
  /** A message for the boards of other members. */
  message: string;
  /** The page may look different now. */
  change: undefined;
  /** The user touches the page. */
  touched: undefined;
  /** The user writes in a text field at this position, in pixels of the frame. */
  writing: VerticalRange;
  /** The user neither touches the page nor writes any more. */
  idle: undefined;
  /** The responses to "frame" and "picture", without a value if they failed. */
  frame: ImageBitmap | undefined;
  picture: Blob | undefined;
}
export type VerticalRange = Pick<DOMRect, 'top' | 'bottom'>;

/** A message from `bridge.ts`, which runs in the frame. */
export type BoardMessage = {
  [Name in keyof BoardEvents]: { name: Name; value?: BoardEvents[Name] };
}[keyof BoardEvents];

const RESPONSE_TIMEOUT_MS = 5000;

interface BoardUser {
  memid: string;
  /** The owner shares the board. The others have a transparent board over the owner's video. */
  isOwner: boolean;
}

export function boardUrl({ memid, isOwner }: BoardUser): URL {
  const parameters = isOwner ? '&owner=1' : '&bgcolor=rgba(255,255,255,0)&owner=0';
  return new URL(`${AppConfig.web}/mwbv/#/?memid=${encodeURIComponent(memid)}${parameters}`, location.href);
}

/** The service's whiteboard page in an iframe. Nothing else in the application talks to that page. */
export class BoardPage {
  readonly events = new Events<BoardEvents>();
  readonly state = signal<'loading' | 'ready' | 'failed'>('loading');
  /** Where the user is writing. */
  readonly writing = signal<VerticalRange | undefined>(undefined);
  readonly isWriting = computed(() => this.writing.value !== undefined);
  /** The user neither draws nor writes. */
  readonly isIdle = signal(true);
  /** The key of the iframe: a new one replaces the iframe, and so reloads the page. */
  readonly frameKey = signal(0);
  readonly #loads: Attempts;
  #port?: MessagePort;

  constructor(abortSignal: AbortSignal) {
    this.#loads = new Attempts(abortSignal);
  }

  /**
   * Connects with the page that the iframe has just loaded. The browser delivers the port only to a page of the service's
   * origin, so no other page can send messages to the application.
   */
  load(frame: HTMLIFrameElement) {
    const abortSignal = this.#loads.next();
    const { port1: port, port2 } = new MessageChannel();
    onAbort(abortSignal, () => port.close());
    this.#port = port;
    this.state.value = 'loading';
    this.writing.value = undefined;
    this.isIdle.value = true;
    const handleMessage = ({ name, value }: BoardMessage) => {
      if (name === 'ready' || name === 'failed') this.state.value = name;
      if (name === 'writing' || name === 'idle') this.writing.value = value;
      if (name === 'touched' || name === 'idle') this.isIdle.value = name === 'idle';
      this.events.emit(name, value as never);
    };
    port.onmessage = ({ data }) => handleMessage(Object(data));
    const fail = () => this.state.value === 'loading' && handleMessage({ name: 'failed' });
    clock.after(RESPONSE_TIMEOUT_MS, fail, abortSignal);
    frame.contentWindow?.postMessage('', new URL(frame.src).origin, [port2]);
  }

  reload() {
    this.state.value = 'loading';
    this.frameKey.value++;
  }

  /** Calls a function of the page. The port queues calls until the page is ready. */
  call(name: BoardCall['name'], text?: string) {
    this.#port?.postMessage({ name, text } satisfies BoardCall);
  }

  /** Returns an image of the whole board, or `undefined` if the page can't create one. */
  picture = () =>
    new Promise<Blob | undefined>((resolve) => {
      const abortController = new AbortController();
      const finish = (picture?: Blob) => {
        abortController.abort();
        resolve(picture);
      };
      this.events.on('picture', finish, abortController.signal);
      clock.after(RESPONSE_TIMEOUT_MS, finish, abortController.signal);
      this.call('picture');
    });
}
