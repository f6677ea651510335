import { computed, signal } from '@preact/signals';
import { AppConfig } from '../../../core/AppConfig';
import { Attempts, onAbort } from '../../../core/abortSignals';
import { clock } from '../../../core/clock';
import { Events } from '../../../core/Events';

/** The functions of the page's script; and what else can be asked of it: a `frame` of the film, a `picture` to keep. */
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
  /** A board stands there and knows nothing yet; also each time that the frame has loaded a new one. */
  ready: undefined;
  /** No board has answered, or none that can be seen. */
  failed: undefined;
  /** A text for other boards. */
  message: string;
  /** It may look different now. */
  change: undefined;
  /** A finger is down. */
  touched: undefined;
  /** Where somebody writes, in the frame's pixels. */
  writing: VerticalRange;
  /** Somebody has drawn there, or written, and needs no keys any more. */
  here: undefined;
  /** What it was asked for; nothing where that has failed. */
  frame: ImageBitmap | undefined;
  picture: Blob | undefined;
}
export type VerticalRange = Pick<DOMRect, 'top' | 'bottom'>;

/** What `bridge.ts` tells from within the frame. */
export type BoardMessage = {
  [Name in keyof BoardEvents]: { name: Name; value?: BoardEvents[Name] };
}[keyof BoardEvents];

const RESPONSE_TIMEOUT_MS = 5000;

interface Shown {
  memid: string;
  /** Shares the board; the others lay it, transparent, over what they see of it. */
  isOwner: boolean;
}

export function boardAddress({ memid, isOwner }: Shown): URL {
  const look = isOwner ? '&owner=1' : '&bgcolor=rgba(255,255,255,0)&owner=0';
  return new URL(`${AppConfig.web}/mwbv/#/?memid=${encodeURIComponent(memid)}${look}`, location.href);
}

/**
 * The service's own page on which people draw: all that the application knows of it. It is the one that the frame has
 * loaded last.
 */
export class BoardPage {
  readonly events = new Events<BoardEvents>();
  readonly state = signal<'coming' | 'ready' | 'failed'>('coming');
  /** Where somebody writes now. */
  readonly writing = signal<VerticalRange | undefined>(undefined);
  readonly isWriting = computed(() => this.writing.value !== undefined);
  /** Nobody draws or writes. */
  readonly isAtRest = signal(true);
  /** Each has a frame of its own. */
  readonly edition = signal(0);
  readonly #loads: Attempts;
  #port?: MessagePort;

  constructor(abortSignal: AbortSignal) {
    this.#loads = new Attempts(abortSignal);
  }

  /**
   * The frame has loaded a page, which takes the place of the one before. Nobody but a page of the service's origin
   * gets to hear of the application.
   */
  load(frame: HTMLIFrameElement) {
    const wanted = this.#loads.next();
    const { port1: port, port2 } = new MessageChannel();
    onAbort(wanted, () => port.close());
    this.#port = port;
    this.state.value = 'coming';
    this.writing.value = undefined;
    this.isAtRest.value = true;
    const tell = ({ name, value }: BoardMessage) => {
      if (name === 'ready' || name === 'failed') this.state.value = name;
      if (name === 'writing' || name === 'here') this.writing.value = value;
      if (name === 'touched' || name === 'here') this.isAtRest.value = name === 'here';
      this.events.emit(name, value as never);
    };
    port.onmessage = ({ data }) => tell(Object(data));
    clock.after(RESPONSE_TIMEOUT_MS, () => this.state.value === 'coming' && tell({ name: 'failed' }), wanted);
    frame.contentWindow?.postMessage('', new URL(frame.src).origin, [port2]);
  }

  reload() {
    this.state.value = 'coming';
    this.edition.value++;
  }

  /** What a page is called for while it is on its way waits for it. */
  call(name: BoardCall['name'], text?: string) {
    this.#port?.postMessage({ name, text } satisfies BoardCall);
  }

  /** All of the board as it is now. */
  picture = () =>
    new Promise<Blob | undefined>((done) => {
      const answered = new AbortController();
      const answer = (picture?: Blob) => {
        answered.abort();
        done(picture);
      };
      this.events.on('picture', answer, answered.signal);
      clock.after(RESPONSE_TIMEOUT_MS, answer, answered.signal);
      this.call('picture');
    });
}
