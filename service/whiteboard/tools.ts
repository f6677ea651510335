import type { Drawing, Point } from './drawing';
import { MOST_POINTS } from './limits';
import type { Surface } from './Surface';

/** Who draws, and with what. */
export interface Pen {
  surface: Surface;
  newDrawing(tool: string, ...points: Point[]): Drawing;
  /** Shows what is under the finger. */
  show(drawing?: Drawing): void;
  /** It is finished. */
  add(drawing: Drawing): void;
  /** Tells others what has become of a drawing. */
  report(operation: string, drawing: Pick<Drawing, 'memid'> & Partial<Drawing>): void;
}

interface Stroke {
  /** All places where the finger was since the last time. */
  move(way: Point[]): void;
  lift?(): void;
}

/** What a finger does that is put down; nothing follows where it meets nothing. */
export type Tool = (pen: Pen, at: Point) => Stroke | undefined;

/** How far from a finger something is touched, in pixels. */
const FINGER = 8;
const reachOn = ({ element }: Surface) => FINGER / element.clientWidth;

const lastOf = (way: Point[]) => way[way.length - 1]!;

/** Between two points of a line, in widths of the board: closer ones add nothing that is seen. */
const STEP = 0.002;

/** Follows the finger. */
const pencil: Tool = (pen, at) => {
  let drawing = pen.newDrawing('pencil', at);
  pen.show(drawing);
  return {
    move(way) {
      for (const point of way) {
        const [x, y] = lastOf(drawing.points);
        if (Math.hypot(point[0] - x, (point[1] - y) * pen.surface.sheet.height) < STEP) continue;
        drawing.points.push(point);
        if (drawing.points.length < MOST_POINTS) continue;
        pen.add(drawing);
        drawing = pen.newDrawing('pencil', point);
      }
      pen.show(drawing);
    },
    lift: () => pen.add(drawing),
  };
};

/** Drags a shape from corner to corner. */
const shape =
  (word: string): Tool =>
  (pen, at) => {
    const drawing = pen.newDrawing(word, at);
    return {
      move(way) {
        drawing.points = [at, lastOf(way)];
        pen.show(drawing);
      },
      lift: () => (drawing.points.length > 1 ? pen.add(drawing) : pen.show()),
    };
  };

const eraser: Tool = (pen, at) => {
  const { sheet } = pen.surface;
  const reach = reachOn(pen.surface);
  const remove = (point: Point) => {
    const drawing = sheet.find(point, reach);
    if (!drawing) return;
    sheet.remove(drawing);
    pen.report('removed', { memid: drawing.memid, id: drawing.id });
    pen.show();
  };
  let from = at;
  remove(at);
  return {
    move(way) {
      for (const to of way) {
        const [right, down] = [to[0] - from[0], to[1] - from[1]];
        const steps = Math.ceil(Math.hypot(right, down) / reach);
        for (let step = 1; step <= steps; step++)
          remove([from[0] + (right * step) / steps, from[1] + (down * step) / steps]);
        from = to;
      }
    },
  };
};

/** Moves a drawing. */
const select: Tool = (pen, at) => {
  const { sheet } = pen.surface;
  const drawing = sheet.find(at, reachOn(pen.surface));
  if (!drawing) return undefined;
  const release = sheet.hold(drawing);
  let moved = drawing;
  pen.show(moved);
  return {
    move(way) {
      const [x, y] = lastOf(way);
      const points = drawing.points.map((point): Point => [point[0] + x - at[0], point[1] + y - at[1]]);
      moved = { ...drawing, points };
      pen.show(moved);
    },
    lift() {
      if (release() && moved !== drawing) {
        sheet.put(moved);
        pen.report('modified', moved);
      }
      pen.show();
    },
  };
};

/** A light that leaves nothing behind. */
const dot: Tool = (pen, at) => {
  const light = (way: Point[]) => pen.show({ ...pen.newDrawing('pencil', lastOf(way)), width: 0.014 });
  light([at]);
  return { move: light, lift: pen.show };
};

/** A text begins with the click, which would take the focus from its field. */
export const text: Tool = () => undefined;

const tools = new Map<string, Tool>(Object.entries({ pencil, eraser, select, dot, text }));

/** By the word of the toolbar; all others are shapes. */
export const toolOf = (word: string): Tool => tools.get(word) ?? shape(word);
