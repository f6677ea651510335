/** A place on the board; 0 and 1 are its edges, since everybody sees it in another size. */
export type Point = [x: number, y: number];

export interface Drawing {
  id: string;
  /** Who drew it. */
  memid: string;
  /** A word of the toolbar. */
  tool: string;
  colour: string;
  /** Of the line, as a part of the board's width. */
  width: number;
  points: Point[];
  text?: string;
}

type Outline = (path: Path2D, from: Point, to: Point, all: Point[]) => void;

const line: Outline = (path, from, to) => {
  path.moveTo(...from);
  path.lineTo(...to);
};

/** A line with a tip at its end. */
const arrow =
  (size: number): Outline =>
  (path, from, to, all) => {
    line(path, from, to, all);
    const angle = Math.atan2(to[1] - from[1], to[0] - from[0]);
    for (const side of [-0.5, 0.5]) {
      path.moveTo(...to);
      path.lineTo(to[0] - size * Math.cos(angle + side), to[1] - size * Math.sin(angle + side));
    }
  };

const box: Outline = (path, [left, top], [right, bottom]) => path.rect(left, top, right - left, bottom - top);

const outlines: Record<string, Outline> = {
  line,
  pointer: arrow(14),
  arrow: arrow(28),
  double: (path, from, to, all) => {
    arrow(28)(path, from, to, all);
    arrow(28)(path, to, from, all);
  },
  rectangle: box,
  rect: box,
  triangle: (path, [left, top], [right, bottom]) => {
    path.moveTo((left + right) / 2, top);
    path.lineTo(right, bottom);
    path.lineTo(left, bottom);
    path.closePath();
  },
  circle: (path, [x, y], to) => path.arc(x, y, Math.hypot(to[0] - x, to[1] - y), 0, 7),
  ellipse: (path, [left, top], [right, bottom]) =>
    path.ellipse(
      ...([(left + right) / 2, (top + bottom) / 2] as const),
      ...([Math.abs(right - left) / 2, Math.abs(bottom - top) / 2, 0, 0, 7] as const),
    ),
  pencil: (path, from, _, all) => {
    path.moveTo(...from);
    for (const point of all) path.lineTo(...point);
  },
};

export const isShape = (tool: string) => tool.split('-')[0]! in outlines;

const textSize = ({ width: board }: HTMLCanvasElement, { width }: Drawing) => board * (0.018 + width);

/** The outline on this canvas; around a text, its box. */
function pathOf(context: CanvasRenderingContext2D, drawing: Drawing): Path2D {
  const { width, height } = context.canvas;
  const points = drawing.points.map(([x, y]): Point => [x * width, y * height]);
  const [from = [0, 0], to = from] = [points[0], points[points.length - 1]];
  const path = new Path2D();
  if (drawing.text) {
    const size = textSize(context.canvas, drawing);
    context.font = `${size}px sans-serif`;
    path.rect(from[0], from[1], context.measureText(drawing.text).width, size * 1.2);
  } else {
    outlines[drawing.tool.split('-')[0]!]?.(path, from, to, points);
  }
  return path;
}

export function paint(context: CanvasRenderingContext2D, drawing: Drawing) {
  const { width, height } = context.canvas;
  const path = pathOf(context, drawing);
  context.lineWidth = drawing.width * width;
  context.lineCap = context.lineJoin = 'round';
  context.strokeStyle = context.fillStyle = drawing.colour;
  if (drawing.text) {
    const [x, y] = drawing.points[0]!;
    context.textBaseline = 'top';
    context.fillText(drawing.text, x * width, y * height);
    return;
  }
  context.stroke(path);
  context.globalAlpha = drawing.tool.endsWith('opacity') ? 0.3 : 1;
  if (/-(fille|opacity)/.test(drawing.tool)) context.fill(path);
  context.globalAlpha = 1;
}

/** Whether a finger at this place touches the drawing. */
export function isAt(context: CanvasRenderingContext2D, drawing: Drawing, [x, y]: Point): boolean {
  const { width, height } = context.canvas;
  const path = pathOf(context, drawing);
  context.lineWidth = drawing.width * width + 16;
  const solid = drawing.text || drawing.tool.includes('-fille');
  return (
    context.isPointInStroke(path, x * width, y * height) ||
    (!!solid && context.isPointInPath(path, x * width, y * height))
  );
}
