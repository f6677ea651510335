import type { Drawing, Point } from './drawing';
import { MAX_POINTS } from './limits';
import type { Surface } from './Surface';

/** What the tools use to draw. */
export interface Pen {
  surface: Surface;
  newDrawing(tool: string, ...points: Point[]): Drawing;
  /** Shows the current drawing, or none. */
  show(drawing?: Drawing): void;
  /** Adds a finished drawing to the board. */
  add(drawing: Drawing): void;
  /** Sends a change of a drawing to the other boards. */
  report(operation: string, drawing: Pick<Drawing, 'memid'> & Partial<Drawing>): void;
}

interface Stroke {
  /** Called with all points that the finger has passed since the last call. */
  move(way: Point[]): void;
  lift?(): void;
}

/** Starts a stroke when a finger touches the board. Returns `undefined` if there is nothing to change at this point. */
export type Tool = (pen: Pen, at: Point) => Stroke | undefined;

/** The radius in pixels within which a finger touches a drawing. */
const FINGER_RADIUS = 8;
const reachOn = ({ element }: Surface) => FINGER_RADIUS / element.clientWidth;

const lastOf = (way: Point[]) => way[way.length - 1]!;

/** The minimum distance between two points of a line. Closer points would make no visible difference. */
const MIN_DISTANCE = 0.002;

/** Draws a line that follows the finger. */
const pencil: Tool = (pen, at) => {
  let drawing = pen.newDrawing('pencil', at);
  pen.show(drawing);
  return {
    move(way) {
      for (const point of way) {
        const [x, y] = lastOf(drawing.points);
        if (Math.hypot(point[0] - x, (point[1] - y) * pen.surface.sheet.height) < MIN_DISTANCE) continue;
        drawing.points.push(point);
        if (drawing.points.length < MAX_POINTS) continue;
        pen.add(drawing);
        drawing = pen.newDrawing('pencil', point);
      }
      pen.show(drawing);
    },
    lift: () => pen.add(drawing),
  };
};

/** Draws a shape between two corners. */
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

/** A laser pointer. */
const dot: Tool = (pen, at) => {
  const light = (way: Point[]) => pen.show({ ...pen.newDrawing('pencil', lastOf(way)), width: 0.014 });
  light([at]);
  return { move: light, lift: pen.show };
};

/** Draws no stroke. `write` opens a text field only on the click event, because the click would take its focus. */
export const text: Tool = () => undefined;

const tools = new Map<string, Tool>(Object.entries({ pencil, eraser, select, dot, text }));

/** Returns the tool with this name. All other names are shapes. */
export const toolOf = (word: string): Tool => tools.get(word) ?? shape(word);
