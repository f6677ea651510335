import type { BoardCall, BoardMessage } from './BoardPage';

/*
 * Stands between the application and the service's page on which people draw. That page knows nothing of the
 * application: it offers `mvWhiteBoard`, gives its texts to a function of the web view, and writes to the console when
 * something moves. What else the application has to know is read from the document, so that it holds for any page.
 *
 * The build makes a plain script of it, which runs in the frame before the page's own.
 */

/** The page's own, which it may also declare with `const`. */
declare const mvWhiteBoard: { [name: string]: (text?: string) => void };

/** The longer side of the pictures that others get, in pixels. */
const LONGEST = 1280;
/** By then a page has done what it does with a tap, such as open a field. */
const TAP_IS_OVER = 300;
const LOOK_EVERY = 50;

function isBoardThere() {
  try {
    return typeof mvWhiteBoard.changeObject === 'function';
  } catch {
    return false;
  }
}

function begin() {
  let application: MessagePort | undefined;
  /** What the page told others before anybody was there to listen. */
  const early: BoardMessage[] = [];
  const tell = (news: BoardMessage, given: Transferable[] = []) => {
    if (application) application.postMessage(news, given);
    else if (news.name === 'message') early.push(news);
  };
  listenToPage((texts) => {
    if (!texts.length) return;
    tell({ name: 'change' });
    for (const text of texts) if (typeof text === 'string') tell({ name: 'message', value: text });
  });
  listenToConsole(() => tell({ name: 'change' }));
  followKeys(tell);

  let background = 'transparent';
  /** Tells nothing where there is nothing to see, or something from another origin, which nobody may read. */
  const show = async (name: 'frame' | 'picture', take: () => Promise<ImageBitmap | Blob | null>) => {
    try {
      const value = await take();
      tell({ name, value: value ?? undefined } as BoardMessage, value instanceof ImageBitmap ? [value] : []);
    } catch {
      tell({ name });
    }
  };
  const film = document.createElement('canvas');
  let isFilming = false;
  const takeFrame = () => {
    // Who asked again while a slow device took a picture gets that one.
    if (isFilming) return;
    isFilming = true;
    setTimeout(() => {
      isFilming = false;
    });
    void show('frame', () => createImageBitmap(photograph(film, background, LONGEST)));
  };
  const takePicture = () => {
    const picture = document.createElement('canvas');
    void show('picture', () => new Promise((done) => photograph(picture, background).toBlob(done)));
  };
  const answer = ({ data: { name, text } }: MessageEvent<BoardCall>) => {
    if (name === 'frame') return takeFrame();
    if (name === 'picture') return takePicture();
    if (name === 'setBackgroundColor' && text) background = text;
    mvWhiteBoard[name]?.(text);
    tell({ name: 'change' });
  };

  /** The application around this page gives it a port, and is answered once there is a board. */
  let looking: number;
  addEventListener('message', ({ source, ports: [port] }) => {
    if (source !== parent || !port) return;
    clearInterval(looking);
    looking = window.setInterval(() => {
      if (!isBoardThere()) return;
      clearInterval(looking);
      application = port;
      port.onmessage = answer;
      for (const news of early.splice(0)) tell(news);
      tell({ name: 'ready' });
    }, LOOK_EVERY);
  });
}

/** All canvases of the page, each in its place, on this one. The longer side gets no longer than `longest`. */
function photograph(picture: HTMLCanvasElement, background: string, longest = Number.POSITIVE_INFINITY) {
  const layers = [...document.querySelectorAll('canvas')]
    .map((canvas) => ({ canvas, box: canvas.getBoundingClientRect() }))
    .filter(({ canvas, box }) => canvas.width * canvas.height * box.width * box.height > 0);
  const left = Math.max(0, Math.min(...layers.map(({ box }) => box.left)));
  const top = Math.max(0, Math.min(...layers.map(({ box }) => box.top)));
  const width = Math.min(innerWidth, Math.max(...layers.map(({ box }) => box.right))) - left;
  const height = Math.min(innerHeight, Math.max(...layers.map(({ box }) => box.bottom))) - top;

  const sharpest = Math.max(...layers.map(({ canvas, box }) => canvas.width / box.width));
  const scale = Math.min(sharpest, longest / Math.max(width, height));
  /** Videos have even sides. */
  const size = { width: 2 * Math.round((width * scale) / 2), height: 2 * Math.round((height * scale) / 2) };
  if (picture.width !== size.width || picture.height !== size.height) Object.assign(picture, size);
  const context = picture.getContext('2d')!;
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.clearRect(0, 0, size.width, size.height);
  context.fillStyle = background;
  context.fillRect(0, 0, size.width, size.height);
  context.scale(size.width / width, size.height / height);
  for (const { canvas, box } of layers)
    context.drawImage(canvas, box.left - left, box.top - top, box.width, box.height);
  return picture;
}

type Handler = (name: string, ...given: unknown[]) => unknown;

/** The page gives its texts to "handleWhiteBoard", by a function whose name and place the build is told. */
function listenToPage(hear: (texts: unknown[]) => void) {
  const path = (import.meta.env.VITE_BOARD_HANDLER ?? 'webView.call').split('.');
  const name = path.pop();
  let owner = window as unknown as Record<string, never>;
  for (const part of path) owner = owner[part] ??= {} as never;
  /** The web view's own, which others may need. */
  const before = owner[name] as Handler | undefined;
  const call: Handler = async (handler, ...given) =>
    handler === 'handleWhiteBoard' ? hear(given) : before?.call(owner, handler, ...given);
  Object.assign(owner, { [name]: call });
}

/** The page writes there when a finger or the mouse moves on it. */
function listenToConsole(moved: () => void) {
  const isMove = (text: unknown) => typeof text === 'string' && /onMouseDown|mousemove/.test(text);
  for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
    // biome-ignore lint/suspicious/noConsole: what the page writes is its own
    const write = console[level];
    console[level] = (...texts: unknown[]) => {
      if (texts.some(isMove)) moved();
      write.apply(console, texts);
    };
  }
}

/** Tells when a finger is down, where somebody writes on the page, and when neither is so any more. */
function followKeys(tell: (news: BoardMessage) => void) {
  const field = () => {
    const focused = document.hasFocus() ? document.activeElement : undefined;
    return focused?.matches('input, textarea, [contenteditable]') ? focused : undefined;
  };
  const tellPlace = () => {
    const box = field()?.getBoundingClientRect();
    if (box) tell({ name: 'writing', value: { top: box.top, bottom: box.bottom } });
  };
  let settling: number;
  const settle = () => {
    clearTimeout(settling);
    settling = window.setTimeout(() => field() || tell({ name: 'here' }), TAP_IS_OVER);
  };
  /** On their way down, since a page may take away what they are for. */
  for (const name of ['pointerup', 'pointercancel', 'keyup', 'blur']) addEventListener(name, settle, true);
  const touch = () => {
    clearTimeout(settling);
    tell({ name: 'touched' });
  };
  addEventListener('pointerdown', touch, true);
  for (const name of ['focusin', 'input', 'resize']) addEventListener(name, tellPlace);
}

/** The host may put the script into every frame, and the page name it as well. */
const MARK = 'hasBoardBridge';
if (parent !== window && location.pathname.includes('/mwbv/') && !(MARK in window)) {
  Object.assign(window, { [MARK]: true });
  begin();
}
