import type { BoardCall, BoardNews } from '../../src/screens/meeting/whiteboard/BoardPage';
import { type Drawing, isDrawing } from './drawing';
import { Surface } from './Surface';
import { dot, draw, eraser, type Pen, select, type Tool, text, write } from './tools';

/*
 * The board is shown inside the application, by the one who shares it and, transparent, by those who may draw on it.
 * It tells the application what happened here, and takes from it what happened elsewhere.
 */
const address = new URLSearchParams(location.hash.split('?')[1]);
const memid = address.get('memid') ?? '';
const isOwner = address.get('owner') === '1';

/** The longer side of the picture that others get, in pixels. */
const LONGEST = 1280;
/** Lines are as thick as on a board whose longer side has this many pixels. */
const USUAL = 1000;
/** By then the others' picture shows what was drawn here. */
const UNTIL_SEEN = 1000;

const canvases = [...document.querySelectorAll('canvas')];
const surface = new Surface(document.querySelector('main')!, canvases, !isOwner);
const { sheet } = surface;
let colour = 'rgba(255,0,0,1)';
let strokeWidth = 2;
let tool = draw('pencil');
let drawn = 0;
let isBusy = false;

const isWriting = () => surface.element.querySelector('input') !== null;

let application: MessagePort | undefined;
const tell = (news: BoardNews) => application?.postMessage(news);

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
  show(drawing) {
    surface.paint(drawing);
    // The tap that ends a text may begin the next one, for which people need the keys.
    setTimeout(() => tell({ change: isWriting() ? 'there' : 'here' }));
  },
  add(drawing) {
    sheet.put(drawing);
    pen.report('added', drawing);
    pen.show(isOwner ? undefined : drawing);
    if (!isOwner) setTimeout(() => isBusy || surface.paint(), UNTIL_SEEN);
  },
  report: (operation, { memid, ...object }) =>
    tell({ message: JSON.stringify({ operation, memid, object }) }),
};

/** One finger at a time. */
const hand = canvases[1]!;
hand.onpointerdown = (event) => {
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
  };
  hand.setPointerCapture(pointerId);
  follow('pointermove', (event) =>
    stroke.move(event.getCoalescedEvents().map((one) => surface.placeOf(one))),
  );
  follow('pointerup', lift);
  follow('pointercancel', lift);
};
hand.onclick = (event) => tool === text && write(pen, surface.placeOf(event));

/** What the application calls. */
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
    const others = new Map<string, Tool>(Object.entries({ eraser, select, dot, text }));
    tool = others.get(word) ?? draw(word);
  },
  /** The owner clears everything, others what they drew. */
  clear() {
    const memidList = [...new Set(sheet.drawings.map((drawing) => drawing.memid))];
    sheet.clear();
    surface.layOut();
    tell({ message: JSON.stringify({ operation: 'clear', memid, memidList }) });
  },
  /** Something was drawn, changed or removed on another board. */
  changeObject(text: string) {
    const { operation, memid: author, object } = read(text);
    const drawing = { ...Object(object), memid: author };
    if (operation === 'clear') sheet.clear(isOwner ? author : undefined);
    else if (operation === 'removed') sheet.remove(drawing);
    else if (operation === 'opened') answer(author);
    else if (isDrawing(drawing)) sheet.put(drawing);
  },
};

function read(text: string) {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}

/** Somebody opens a board who has drawn before, and wants to change that, too. */
function answer(author: unknown) {
  const isTheirs = (drawing: Drawing) => isOwner && drawing.memid === author;
  for (const drawing of sheet.drawings.filter(isTheirs)) pen.report('modified', drawing);
}

const calls = new Map<BoardCall, (text: string) => unknown>(
  Object.entries({
    ...mvWhiteBoard,
    frame: () => createImageBitmap(surface.photograph(LONGEST)),
    picture: () => new Promise((done) => surface.photograph().toBlob(done)),
  }) as [BoardCall, () => unknown][],
);

/** The application around this page gives it a port of its own. */
addEventListener('message', ({ source, ports: [port] }) => {
  if (source !== parent || !port) return;
  application = port;
  port.onmessage = async ({ data: { call, text }, ports: [reply] }) => {
    const value = await calls.get(call)?.(text);
    if (reply) reply.postMessage(value, value instanceof ImageBitmap ? [value] : []);
    else tell({ change: 'there' });
  };
  tell({ change: 'there' });
  if (!isOwner) tell({ message: JSON.stringify({ operation: 'opened', memid }) });
});

Object.assign(window, { mvWhiteBoard });
addEventListener('resize', () => {
  surface.layOut();
  tell({ change: 'there' });
});
surface.background = address.get('bgcolor') ?? '#ffffff';
surface.layOut();
