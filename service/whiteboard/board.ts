import { type Drawing, isAt, isShape, type Point, paint } from './drawing';

/*
 * The board is shown inside the application, by the one who shares it and, transparent, by those who may draw on it.
 * It tells its parent what happened here, and takes from it what happened elsewhere.
 */
const address = new URLSearchParams(location.hash.split('?')[1]);
const memid = address.get('memid') ?? '';
const isOwner = address.get('owner') === '1';

const canvas = document.querySelector('canvas')!;
const context = canvas.getContext('2d')!;
const drawings = new Map<string, Drawing>();
let background = isOwner ? '#ffffff' : '';
let tool = 'pencil';
let colour = 'rgba(255,0,0,1)';
let strokeWidth = 2;
/** What is being drawn or moved, and where the finger was last. */
let current: Drawing | undefined;
let last: Point = [0, 0];
let pressed = false;
/** The laser dot. */
let dot: Point | undefined;

const tell = (handler: string, text: string) => parent.postMessage({ handler, args: [text] }, '*');
const report = (operation: string, { memid, ...object }: Drawing) =>
  tell('handleWhiteBoard', JSON.stringify({ operation, memid, object }));

function draw() {
  context.clearRect(0, 0, canvas.width, canvas.height);
  context.fillStyle = background || 'transparent';
  context.fillRect(0, 0, canvas.width, canvas.height);
  for (const drawing of drawings.values()) paint(context, drawing);
  if (current && !drawings.has(current.id)) paint(context, current);
  if (dot) paint(context, { ...newDrawing(dot), tool: 'pencil', width: 0.012, points: [dot, dot] });
}

function resize() {
  canvas.width = innerWidth * devicePixelRatio;
  canvas.height = innerHeight * devicePixelRatio;
  draw();
}

const newDrawing = (point: Point): Drawing => ({
  id: `${memid}-${Date.now()}`,
  memid,
  tool,
  colour,
  width: strokeWidth / innerWidth,
  points: [point],
});

const at = ({ clientX, clientY }: MouseEvent): Point => [clientX / innerWidth, clientY / innerHeight];
const touched = (point: Point) => [...drawings.values()].reverse().find((one) => isAt(context, one, point));

function add(drawing: Drawing) {
  drawings.set(drawing.id, drawing);
  report('added', drawing);
}

function erase(point: Point) {
  const drawing = touched(point);
  if (!drawing) return;
  drawings.delete(drawing.id);
  report('removed', drawing);
}

function write(point: Point) {
  const field = document.body.appendChild(document.createElement('input'));
  const [left, top] = point.map((part) => `${part * 100}%`);
  Object.assign(field.style, { left, top, color: colour });
  const drawing = newDrawing(point);
  field.onkeydown = ({ key }) => key === 'Enter' && field.blur();
  field.onblur = () => {
    if (field.value) add({ ...drawing, text: field.value });
    field.remove();
    draw();
  };
  field.focus();
}

canvas.onpointerdown = (event) => {
  tell('console', 'onMouseDown');
  last = at(event);
  pressed = true;
  canvas.setPointerCapture(event.pointerId);
  if (tool === 'eraser') erase(last);
  else if (tool === 'dot') dot = last;
  else if (tool === 'select') current = touched(last);
  else if (tool !== 'text') current = newDrawing(last);
  draw();
};

canvas.onclick = (event) => {
  if (tool === 'text') write(at(event));
};

canvas.onpointermove = (event) => {
  if (!pressed) return;
  tell('console', 'mousemove');
  const point = at(event);
  const [right, down] = [point[0] - last[0], point[1] - last[1]];
  last = point;
  if (tool === 'eraser') erase(point);
  if (tool === 'dot') dot = point;
  if (tool === 'select' && current) {
    current.points = current.points.map(([x, y]): Point => [x + right, y + down]);
  } else {
    current?.points.push(point);
  }
  draw();
};

canvas.onpointerup = canvas.onpointercancel = () => {
  if (current && tool === 'select') report('modified', current);
  else if (current && current.points.length > 1) add(current);
  current = dot = undefined;
  pressed = false;
  draw();
};

/** What the application calls. */
const mvWhiteBoard = {
  setBackgroundColor(to: string) {
    background = to;
  },
  setPaintColor(to: string) {
    colour = to;
  },
  setOptions(json: string) {
    strokeWidth = JSON.parse(json).strokeWidth;
  },
  setDrawingTool(word: string) {
    if (isShape(word) || ['text', 'select', 'eraser', 'dot'].includes(word)) tool = word;
  },
  /** The owner clears everything, others what they drew. */
  clear() {
    const memidList = [...new Set([...drawings.values()].map((drawing) => drawing.memid))];
    drawings.clear();
    tell('handleWhiteBoard', JSON.stringify({ operation: 'clear', memid, memidList }));
  },
  /** Something was drawn, changed or removed on another board. */
  changeObject(text: string) {
    const { operation, memid: who, object } = JSON.parse(text);
    if (operation === 'clear') {
      for (const { id, memid: owner } of drawings.values())
        if (!isOwner || owner === who) drawings.delete(id);
    } else if (operation === 'removed') drawings.delete(object.id);
    else drawings.set(object.id, { ...object, memid: who });
  },
};

const calls = Object.entries(mvWhiteBoard).map(([name, run]) => [
  name,
  (text: string) => {
    run(text);
    draw();
  },
]);
Object.assign(window, { mvWhiteBoard: Object.fromEntries(calls) });
addEventListener('resize', resize);
resize();
