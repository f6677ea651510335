import { MAX_POINTS } from './limits';

/**
 * A point on the board. The coordinates are fractions of its width and height, because each member sees it in another
 * size.
 */
export type Point = [x: number, y: number];

export interface Drawing {
  id: string;
  /** The author. */
  memid: string;
  /** The name of the tool in the toolbar, such as `rect-filler`. */
  tool: string;
  colour: string;
  /** The width of the line as a fraction of the board's width. 0 for text. */
  width: number;
  /** For text, two corners of its box. The text is scaled to it, so that it has the same size in every font. */
  points: Point[];
  /** The text with the line breaks of the author's board. */
  text?: string;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Adds a shape to the path, and returns how far it extends beyond the points. `tip` is the length of an arrowhead. */
type Outline = (path: Path2D, from: Point, to: Point, all: Point[], tip: number) => number;

const line: Outline = (path, from, to) => {
  path.moveTo(...from);
  path.lineTo(...to);
  return 0;
};

const box: Outline = (path, [left, top], [right, bottom]) => {
  path.rect(left, top, right - left, bottom - top);
  return 0;
};

const arrow =
  (size: number, hasTwo = false): Outline =>
  (path, from, to, all, tip) => {
    const length = Math.min(size * tip, Math.hypot(to[0] - from[0], to[1] - from[1]) / 2);
    const angle = Math.atan2(to[1] - from[1], to[0] - from[0]);
    for (const side of [-0.5, 0.5]) {
      path.moveTo(...to);
      path.lineTo(to[0] - length * Math.cos(angle + side), to[1] - length * Math.sin(angle + side));
    }
    if (hasTwo) arrow(size)(path, to, from, all, tip);
    else line(path, from, to, all, tip);
    return length;
  };

/** The shapes by the first part of the tool's name. The second part says how the shape is filled. */
const outlines = new Map<string, Outline>([
  ['line', line],
  ['pointer', arrow(1)],
  ['arrow', arrow(2)],
  ['double', arrow(2, true)],
  ['rectangle', box],
  ['rect', box],
  ['text', box],
  [
    'triangle',
    (path, [left, top], [right, bottom]) => {
      path.moveTo((left + right) / 2, top);
      path.lineTo(right, bottom);
      path.lineTo(left, bottom);
      path.closePath();
      return 0;
    },
  ],
  [
    'circle',
    (path, [x, y], to) => {
      const radius = Math.hypot(to[0] - x, to[1] - y);
      path.arc(x, y, radius, 0, 7);
      return radius;
    },
  ],
  [
    'ellipse',
    (path, [left, top], [right, bottom]) => {
      const [x, y] = [(left + right) / 2, (top + bottom) / 2];
      path.ellipse(x, y, Math.abs(right - left) / 2, Math.abs(bottom - top) / 2, 0, 0, 7);
      return 0;
    },
  ],
  [
    'pencil',
    // rounds the corners between the points
    (path, from, to, all) => {
      path.moveTo(...from);
      all.forEach(([x, y], at) => {
        const [nextX, nextY] = all[at + 1] ?? to;
        path.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2);
      });
      path.lineTo(to[0] + 1e-5, to[1]);
      return 0;
    },
  ],
]);

const outlineOf = (tool: string) => outlines.get(tool.split('-')[0]!);

const isText = (value: unknown, most = 100): value is string =>
  typeof value === 'string' && value.length <= most;
/** Whether a value can be a coordinate. Drawings that were moved may be partly outside the board. */
const isCoordinate = (value: unknown) => typeof value === 'number' && Math.abs(value) < 10;
const isPoint = (value: unknown) => Array.isArray(value) && value.length === 2 && value.every(isCoordinate);

/** Checks a drawing that another board has sent, because it could be anything. */
export function isDrawing(value: unknown): value is Drawing {
  const { id, memid, tool, colour, width, points, text = '' } = Object(value) as Partial<Drawing>;
  return (
    [id, memid, tool, colour].every((one) => isText(one)) &&
    outlineOf(tool!) !== undefined &&
    isCoordinate(width) &&
    Array.isArray(points) &&
    points.length > 0 &&
    points.length <= MAX_POINTS &&
    points.every(isPoint) &&
    isText(text, 1000)
  );
}

/** The font size in pixels at which text is measured. It is scaled when it is painted. */
const FONT_SIZE = 100;
export const LINE_HEIGHT = 1.2;

const measuringContext = document.createElement('canvas').getContext('2d')!;
measuringContext.font = `${FONT_SIZE}px sans-serif`;

/** Returns the width of the longest line as a multiple of the font size. */
export const lengthOf = (lines: string[]) =>
  Math.max(...lines.map((line) => measuringContext.measureText(line).width)) / FONT_SIZE;

/** Paints a drawing. All lengths are fractions of the board's width. */
export class Figure {
  readonly #path = new Path2D();
  readonly box: Box;

  constructor(
    readonly drawing: Drawing,
    /** The height of the board. */
    height: number,
  ) {
    const { tool, width } = drawing;
    const points = drawing.points.map(([x, y]): Point => [x, y * height]);
    const [from = [0, 0], to = from] = [points[0], points[points.length - 1]];
    const tip = 0.012 * Math.max(1, height) + 2 * width;
    const reach = (outlineOf(tool)?.(this.#path, from, to, points, tip) ?? 0) + width;
    const [x, y] = [points.map(([x]) => x), points.map(([, y]) => y)];
    const least = (all: number[]) => all.reduce((one, other) => Math.min(one, other)) - reach;
    const most = (all: number[]) => all.reduce((one, other) => Math.max(one, other)) + reach;
    this.box = { left: least(x), top: least(y), right: most(x), bottom: most(y) };
  }

  /** Paints the drawing. An overlay omits translucent fillings, because the shared image behind it has them already. */
  paint(context: CanvasRenderingContext2D, isOverlay = false) {
    const { tool, colour, width, text } = this.drawing;
    context.lineWidth = width;
    context.lineCap = context.lineJoin = 'round';
    context.strokeStyle = context.fillStyle = colour;
    if (text) return this.#write(context, text);
    context.stroke(this.#path);
    if (tool.includes('-fille')) context.fill(this.#path);
    if (!tool.endsWith('-opacity') || isOverlay) return;
    context.globalAlpha = 0.3;
    context.fill(this.#path);
    context.globalAlpha = 1;
  }

  #write(context: CanvasRenderingContext2D, text: string) {
    const { left, top, right, bottom } = this.box;
    const lines = text.split('\n');
    context.save();
    context.translate(left, top);
    context.scale(
      (right - left) / (lengthOf(lines) || 1) / FONT_SIZE,
      (bottom - top) / lines.length / LINE_HEIGHT / FONT_SIZE,
    );
    context.font = measuringContext.font;
    context.textBaseline = 'middle';
    for (const [at, line] of lines.entries()) context.fillText(line, 0, FONT_SIZE * LINE_HEIGHT * (at + 0.5));
    context.restore();
  }

  /** Whether a finger at this point touches the drawing. `reach` is the radius of the finger. */
  isAt(context: CanvasRenderingContext2D, [x, y]: Point, reach: number): boolean {
    const { left, top, right, bottom } = this.box;
    if (x < left - reach || x > right + reach || y < top - reach || y > bottom + reach) return false;
    const { tool, width, text } = this.drawing;
    const scale = context.canvas.width;
    context.lineWidth = width + 2 * reach;
    return (
      context.isPointInStroke(this.#path, x * scale, y * scale) ||
      ((!!text || tool.includes('-fille')) && context.isPointInPath(this.#path, x * scale, y * scale))
    );
  }
}
