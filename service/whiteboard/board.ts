import { isDrawing } from './drawing';
import { MAX_MESSAGE_LENGTH } from './limits';
import { Surface } from './Surface';
import { type Pen, text, toolOf } from './tools';
import { isWriting, write } from './write';

/*
 * The whiteboard page. The sharer shows it, and viewers who may draw have a transparent one over the shared image. The
 * client controls it with `mvWhiteBoard`. The page sends messages for the other boards to `webView.call`, and writes to
 * the console when the user draws.
 */
declare global {
  interface Window {
    webView?: { call(handler: 'handleWhiteBoard', ...texts: string[]): void };
  }
}

const address = new URLSearchParams(location.hash.split('?')[1]);
const memid = address.get('memid') ?? '';
const isOwner = address.get('owner') === '1';

/** Line widths are in pixels of a board whose longer side has this length. */
const REFERENCE_SIZE = 1000;
/**
 * A viewer's finished drawing stays on the overlay for this time. Then the shared image behind it shows the drawing.
 */
const SHARE_DELAY_MS = 1000;

const canvases = [...document.querySelectorAll('canvas')];
const surface = new Surface(document.querySelector('main')!, canvases, !isOwner);
const { sheet } = surface;
let colour = 'rgba(255,0,0,1)';
let strokeWidth = 2;
let tool = toolOf('pencil');
let drawn = 0;
let isBusy = false;
/** The window has been resized while the user was drawing. */
let isLayoutDue = false;

const send = (message: object) => window.webView?.call('handleWhiteBoard', JSON.stringify(message));

const pen: Pen = {
  surface,
  newDrawing: (tool, ...points) => ({
    id: `${Date.now().toString(36)}-${++drawn}`,
    memid,
    tool,
    colour,
    width: (strokeWidth / REFERENCE_SIZE) * Math.max(1, sheet.height),
    points,
  }),
  show: (drawing) => surface.paint(drawing),
  add(drawing) {
    sheet.put(drawing);
    pen.report('added', drawing);
    pen.show(isOwner ? undefined : drawing);
    if (!isOwner) setTimeout(() => isBusy || surface.paint(), SHARE_DELAY_MS);
  },
  report: (operation, { memid, ...object }) => send({ operation, memid, object }),
};

/** Adapts the board to the size of the window. While the user draws or writes, this waits. */
const layOut = () => {
  isLayoutDue = isBusy || isWriting(surface);
  if (!isLayoutDue) surface.layOut();
};
const layOutIfDue = () => {
  if (isLayoutDue) layOut();
};

// only one finger draws at a time
const drawingCanvas = canvases[1]!;
drawingCanvas.onpointerdown = (event) => {
  console.log('onMouseDown');
  const stroke = isBusy ? undefined : tool(pen, surface.placeOf(event));
  if (!stroke) return;
  isBusy = true;
  const { pointerId } = event;
  const whileDrawing = new AbortController();
  const follow = (name: 'pointermove' | 'pointerup' | 'pointercancel', run: (event: PointerEvent) => void) =>
    drawingCanvas.addEventListener(name, (event) => event.pointerId === pointerId && run(event), {
      signal: whileDrawing.signal,
    });
  const lift = () => {
    whileDrawing.abort();
    isBusy = false;
    stroke.lift?.();
    layOutIfDue();
  };
  drawingCanvas.setPointerCapture(pointerId);
  follow('pointermove', (event) => {
    console.log('mousemove');
    stroke.move(event.getCoalescedEvents().map((one) => surface.placeOf(one)));
  });
  follow('pointerup', lift);
  follow('pointercancel', lift);
};
drawingCanvas.onclick = (event) => tool === text && write(pen, surface.placeOf(event), layOutIfDue);

const mvWhiteBoard = {
  setBackgroundColor(to: string) {
    surface.background = to;
  },
  setPaintColor(to: string) {
    colour = to;
  },
  setOptions(json: string) {
    strokeWidth = JSON.parse(json).strokeWidth;
  },
  setDrawingTool(word: string) {
    tool = toolOf(word);
  },
  /** The sharer removes all drawings, and a viewer only their own. */
  clear() {
    const memidList = [...new Set(sheet.drawings.map((drawing) => drawing.memid))];
    sheet.clear();
    layOut();
    send({ operation: 'clear', memid, memidList });
  },
  /** Applies a message of another board. */
  changeObject(text: string) {
    const { operation, memid: author, object } = read(text);
    if (operation === 'clear') return sheet.clear(isOwner ? author : undefined);
    if (operation === 'opened') return sendDrawingsOf(author);
    for (const one of [object].flat()) {
      const drawing = { ...Object(one), memid: author };
      if (operation === 'removed') sheet.remove(drawing);
      else if (isDrawing(drawing)) sheet.put(drawing);
    }
  },
};

function read(text: string) {
  try {
    return Object(text.length > MAX_MESSAGE_LENGTH ? {} : JSON.parse(text));
  } catch {
    return {};
  }
}

/** Sends a viewer who has opened the board again their previous drawings, so that they can change them. */
function sendDrawingsOf(author: unknown) {
  const theirs = sheet.drawings
    .filter((drawing) => isOwner && drawing.memid === author)
    .map(({ memid, ...object }) => object);
  while (theirs.length) {
    let length = 1000;
    const fitting = theirs.findIndex((drawing) => {
      length += JSON.stringify(drawing).length;
      return length > MAX_MESSAGE_LENGTH;
    });
    send({
      operation: 'modified',
      memid: author,
      object: theirs.splice(0, fitting < 0 ? theirs.length : Math.max(1, fitting)),
    });
  }
}

Object.assign(window, { mvWhiteBoard });
addEventListener('resize', layOut);
surface.background = address.get('bgcolor') ?? '#ffffff';
layOut();
if (!isOwner) send({ operation: 'opened', memid });
