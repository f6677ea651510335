import { isDrawing } from './drawing';
import { LONGEST_MESSAGE } from './limits';
import { Surface } from './Surface';
import { type Pen, text, toolOf } from './tools';
import { isWriting, write } from './write';

/*
 * The page is shown by the one who shares the board and, transparent, by those who may draw on it. It offers
 * `mvWhiteBoard` to whoever shows it, gives texts for other boards to the web view that it is shown in, and writes to
 * the console when something moves.
 */
declare global {
  interface Window {
    webView?: { call(handler: 'handleWhiteBoard', ...texts: string[]): void };
  }
}

const address = new URLSearchParams(location.hash.split('?')[1]);
const memid = address.get('memid') ?? '';
const isOwner = address.get('owner') === '1';

/** Lines are as thick as on a board whose longer side has this many pixels. */
const USUAL = 1000;
/** By then the others' picture shows what was drawn here. */
const UNTIL_SEEN = 1000;

const canvases = [...document.querySelectorAll('canvas')];
const surface = new Surface(document.querySelector('main')!, canvases, !isOwner);
const { sheet } = surface;
let colour = 'rgba(255,0,0,1)';
let strokeWidth = 2;
let tool = toolOf('pencil');
let drawn = 0;
let isBusy = false;
/** The window has taken another size meanwhile. */
let isLate = false;

const tell = (news: object) => window.webView?.call('handleWhiteBoard', JSON.stringify(news));

const pen: Pen = {
  surface,
  newDrawing: (tool, ...points) => ({
    id: `${Date.now().toString(36)}-${++drawn}`,
    memid,
    tool,
    colour,
    width: (strokeWidth / USUAL) * Math.max(1, sheet.height),
    points,
  }),
  show: (drawing) => surface.paint(drawing),
  add(drawing) {
    sheet.put(drawing);
    pen.report('added', drawing);
    pen.show(isOwner ? undefined : drawing);
    if (!isOwner) setTimeout(() => isBusy || surface.paint(), UNTIL_SEEN);
  },
  report: (operation, { memid, ...object }) => tell({ operation, memid, object }),
};

/** Nothing moves under a finger, or while somebody writes: then it waits. */
const layOut = () => {
  isLate = isBusy || isWriting(surface);
  if (!isLate) surface.layOut();
};
const layOutLate = () => {
  if (isLate) layOut();
};

/** One finger at a time. */
const hand = canvases[1]!;
hand.onpointerdown = (event) => {
  console.log('onMouseDown');
  const stroke = isBusy ? undefined : tool(pen, surface.placeOf(event));
  if (!stroke) return;
  isBusy = true;
  const { pointerId } = event;
  const stroking = new AbortController();
  const follow = (name: 'pointermove' | 'pointerup' | 'pointercancel', run: (event: PointerEvent) => void) =>
    hand.addEventListener(name, (event) => event.pointerId === pointerId && run(event), {
      signal: stroking.signal,
    });
  const lift = () => {
    stroking.abort();
    isBusy = false;
    stroke.lift?.();
    layOutLate();
  };
  hand.setPointerCapture(pointerId);
  follow('pointermove', (event) => {
    console.log('mousemove');
    stroke.move(event.getCoalescedEvents().map((one) => surface.placeOf(one)));
  });
  follow('pointerup', lift);
  follow('pointercancel', lift);
};
hand.onclick = (event) => tool === text && write(pen, surface.placeOf(event), layOutLate);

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
  /** The owner clears everything, others what they drew. */
  clear() {
    const memidList = [...new Set(sheet.drawings.map((drawing) => drawing.memid))];
    sheet.clear();
    layOut();
    tell({ operation: 'clear', memid, memidList });
  },
  /** Something was drawn, changed or removed on another board. */
  changeObject(text: string) {
    const { operation, memid: author, object } = read(text);
    if (operation === 'clear') return sheet.clear(isOwner ? author : undefined);
    if (operation === 'opened') return answer(author);
    for (const one of [object].flat()) {
      const drawing = { ...Object(one), memid: author };
      if (operation === 'removed') sheet.remove(drawing);
      else if (isDrawing(drawing)) sheet.put(drawing);
    }
  },
};

function read(text: string) {
  try {
    return Object(text.length > LONGEST_MESSAGE ? {} : JSON.parse(text));
  } catch {
    return {};
  }
}

/** Somebody opens a board who has drawn before, and wants to change that, too: all of it, in few messages. */
function answer(author: unknown) {
  const theirs = sheet.drawings
    .filter((drawing) => isOwner && drawing.memid === author)
    .map(({ memid, ...object }) => object);
  while (theirs.length) {
    let length = 1000;
    const fitting = theirs.findIndex((drawing) => {
      length += JSON.stringify(drawing).length;
      return length > LONGEST_MESSAGE;
    });
    tell({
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
if (!isOwner) tell({ operation: 'opened', memid });
