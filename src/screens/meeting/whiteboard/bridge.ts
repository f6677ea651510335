import type { BoardCall, BoardMessage } from './BoardPage';

/*
 * Connects the application with the service's whiteboard page, which runs in an iframe. The page knows nothing of the
 * application: it offers `mvWhiteBoard`, passes messages to a function of the web view, and logs mouse movements to the
 * console. The rest is read from its document, so that any whiteboard page works.
 *
 * The build bundles this file as `board-bridge.js`, a classic script that runs in the frame before the page's scripts.
 */

/** Declared by the page. If the page declares it with `const`, it isn't a property of `window`. */
declare const mvWhiteBoard: { [name: string]: (text?: string) => void };

/** The longer side of the shared video in pixels. */
const MAX_VIDEO_SIZE = 1280;
/** After this time the page has responded to a tap, for example by opening a text field. */
const TAP_DELAY_MS = 300;
const READY_CHECK_INTERVAL_MS = 50;

function isBoardReady() {
  try {
    return typeof mvWhiteBoard.changeObject === 'function';
  } catch {
    return false;
  }
}

function start() {
  let application: MessagePort | undefined;
  /** Drawings that the page reported before the application had connected. */
  const earlyMessages: BoardMessage[] = [];
  const send = (message: BoardMessage, transfer: Transferable[] = []) => {
    if (application) application.postMessage(message, transfer);
    else if (message.name === 'message') earlyMessages.push(message);
  };
  const checkHandler = listenToPage((texts) => {
    if (!texts.length) return;
    send({ name: 'change' });
    for (const text of texts) if (typeof text === 'string') send({ name: 'message', value: text });
  });
  listenToConsole(() => send({ name: 'change' }));
  let isTouched = false;
  reportInput((message) => {
    send(message);
    if (message.name === 'touched') isTouched = true;
    if (message.name === 'idle' && isTouched) checkHandler();
  });

  let background = 'transparent';
  /** Sends no value if there is nothing to draw, or if an image from another origin makes the canvas unreadable. */
  const sendImage = async (name: 'frame' | 'picture', take: () => Promise<ImageBitmap | Blob | null>) => {
    try {
      const value = await take();
      send({ name, value: value ?? undefined } as BoardMessage, value instanceof ImageBitmap ? [value] : []);
    } catch {
      send({ name });
    }
  };
  const videoCanvas = document.createElement('canvas');
  let isDrawingFrame = false;
  const sendFrame = () => {
    // Requests that arrived while a slow device was drawing are answered by that frame.
    if (isDrawingFrame) return;
    isDrawingFrame = true;
    setTimeout(() => {
      isDrawingFrame = false;
    });
    void sendImage('frame', () => createImageBitmap(drawPage(videoCanvas, background, MAX_VIDEO_SIZE)));
  };
  const sendPicture = () => {
    const canvas = document.createElement('canvas');
    void sendImage('picture', () => new Promise((done) => drawPage(canvas, background).toBlob(done)));
  };
  const handleCall = ({ data: { name, text } }: MessageEvent<BoardCall>) => {
    if (name === 'frame') return sendFrame();
    if (name === 'picture') return sendPicture();
    if (name === 'setBackgroundColor' && text) background = text;
    mvWhiteBoard[name]?.(text);
    send({ name: 'change' });
  };

  /** The application sends a port. On this port, it receives "ready" as soon as the page has its `mvWhiteBoard`. */
  let readyCheck: number;
  addEventListener('message', ({ source, ports: [port] }) => {
    if (source !== parent || !port) return;
    clearInterval(readyCheck);
    readyCheck = window.setInterval(() => {
      if (!isBoardReady()) return;
      clearInterval(readyCheck);
      application = port;
      port.onmessage = handleCall;
      for (const message of earlyMessages.splice(0)) send(message);
      send({ name: 'ready' });
    }, READY_CHECK_INTERVAL_MS);
  });
}

/** Draws all canvases of the page onto `target`, each at its position. Its longer side is at most `maxSize` pixels. */
function drawPage(target: HTMLCanvasElement, background: string, maxSize = Number.POSITIVE_INFINITY) {
  const layers = [...document.querySelectorAll('canvas')]
    .map((canvas) => ({ canvas, box: canvas.getBoundingClientRect() }))
    .filter(({ canvas, box }) => canvas.width * canvas.height * box.width * box.height > 0);
  const left = Math.max(0, Math.min(...layers.map(({ box }) => box.left)));
  const top = Math.max(0, Math.min(...layers.map(({ box }) => box.top)));
  const width = Math.min(innerWidth, Math.max(...layers.map(({ box }) => box.right))) - left;
  const height = Math.min(innerHeight, Math.max(...layers.map(({ box }) => box.bottom))) - top;

  const highestDensity = Math.max(...layers.map(({ canvas, box }) => canvas.width / box.width));
  const scale = Math.min(highestDensity, maxSize / Math.max(width, height));
  /** Video encoders need even sides. */
  const size = { width: 2 * Math.round((width * scale) / 2), height: 2 * Math.round((height * scale) / 2) };
  if (target.width !== size.width || target.height !== size.height) Object.assign(target, size);
  const context = target.getContext('2d')!;
  context.setTransform(1, 0, 0, 1, 0, 0);
  context.clearRect(0, 0, size.width, size.height);
  context.fillStyle = background;
  context.fillRect(0, 0, size.width, size.height);
  context.scale(size.width / width, size.height / height);
  for (const { canvas, box } of layers)
    context.drawImage(canvas, box.left - left, box.top - top, box.width, box.height);
  return target;
}

type Handler = (name: string, ...args: unknown[]) => unknown;

/**
 * Replaces the function that `VITE_BOARD_HANDLER` names, because the page passes drawings to it with the name
 * "handleWhiteBoard". Returns a function to call after the first drawing. It logs an error if no drawing has arrived,
 * because then the page calls another function.
 */
function listenToPage(receive: (texts: unknown[]) => void): () => void {
  const path = import.meta.env.VITE_BOARD_HANDLER || 'webView.call';
  const names = path.split('.');
  const name = names.pop();
  let owner = window as unknown as Record<string, never>;
  for (const part of names) owner = owner[part] ??= {} as never;
  /** The web view may have put a function there that other scripts of the page need. */
  const original = owner[name] as Handler | undefined;
  let isCalled = false;
  const call: Handler = async (handler, ...args) => {
    if (handler !== 'handleWhiteBoard') return original?.call(owner, handler, ...args);
    isCalled = true;
    return receive(args);
  };
  if (original === undefined || typeof original === 'function') Object.assign(owner, { [name]: call });
  return () => {
    if (!isCalled)
      console.error(
        `The whiteboard page has not reported what was drawn. VITE_BOARD_HANDLER (now ${path}) has to name the function that it calls with "handleWhiteBoard".`,
      );
    isCalled = true;
  };
}

/** Calls `onMove` when the user draws. The page only reports this by logging "onMouseDown" and "mousemove". */
function listenToConsole(onMove: () => void) {
  const isMove = (text: unknown) => typeof text === 'string' && /onMouseDown|mousemove/.test(text);
  for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
    // biome-ignore lint/suspicious/noConsole: passes on what the page logs
    const write = console[level];
    console[level] = (...texts: unknown[]) => {
      if (texts.some(isMove)) onMove();
      write.apply(console, texts);
    };
  }
}

/** Reports when the user touches the page, where they write, and when they do neither any more. */
function reportInput(send: (message: BoardMessage) => void) {
  const focusedField = () => {
    const focused = document.hasFocus() ? document.activeElement : undefined;
    return focused?.matches('input, textarea, [contenteditable]') ? focused : undefined;
  };
  const reportField = () => {
    const box = focusedField()?.getBoundingClientRect();
    if (box) send({ name: 'writing', value: { top: box.top, bottom: box.bottom } });
  };
  let timer: number;
  const reportIdle = () => {
    clearTimeout(timer);
    timer = window.setTimeout(() => focusedField() || send({ name: 'idle' }), TAP_DELAY_MS);
  };
  // In the capture phase, because the page may remove the element that the event is for.
  for (const name of ['pointerup', 'pointercancel', 'keyup', 'blur'])
    addEventListener(name, reportIdle, true);
  const reportTouch = () => {
    clearTimeout(timer);
    send({ name: 'touched' });
  };
  addEventListener('pointerdown', reportTouch, true);
  for (const name of ['focusin', 'input', 'resize']) addEventListener(name, reportField);
}

/**
 * Keeps the script from starting twice, because the host app may run it in every frame, and the page may load it, too.
 */
const MARK = 'hasBoardBridge';
if (parent !== window && location.pathname.includes('/mwbv/') && !(MARK in window)) {
  Object.assign(window, { [MARK]: true });
  start();
}
