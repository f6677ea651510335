import { type Box, type Drawing, Figure, type Point } from './drawing';

/** Includes the author, so that a member can't replace the drawings of others. */
const keyOf = ({ memid, id }: Pick<Drawing, 'memid' | 'id'>) => JSON.stringify([memid, id]);

/** The canvas with all finished drawings. A change repaints only its own area. */
export class Sheet {
  readonly #figures = new Map<string, Figure>();
  readonly #context: CanvasRenderingContext2D;
  /** The drawing that the user is moving. It is painted on another canvas meanwhile. */
  #held?: Figure;
  /** The height of the board as a multiple of its width. */
  height = 1;

  constructor(
    readonly canvas: HTMLCanvasElement,
    /** The board is transparent and lies over the shared image of all drawings. */
    readonly isOverlay: boolean,
  ) {
    this.#context = canvas.getContext('2d')!;
  }

  get drawings(): Drawing[] {
    return [...this.#figures.values()].map(({ drawing }) => drawing);
  }

  get isEmpty() {
    return !this.#figures.size;
  }

  /** Adds a drawing, or replaces its previous version. */
  put(drawing: Drawing) {
    const before = this.#figures.get(keyOf(drawing));
    const figure = new Figure(drawing, this.height);
    this.#figures.set(keyOf(drawing), figure);
    if (before) for (const { box } of [before, figure]) this.#paint(box);
    else figure.paint(this.#context, this.isOverlay);
  }

  remove(drawing: Pick<Drawing, 'memid' | 'id'>) {
    const figure = this.#figures.get(keyOf(drawing));
    this.#figures.delete(keyOf(drawing));
    if (figure) this.#paint(figure.box);
  }

  /** Removes the drawings of one member, or all. */
  clear(memid?: string) {
    for (const [key, { drawing }] of this.#figures)
      if (memid === undefined || drawing.memid === memid) this.#figures.delete(key);
    this.#paint();
  }

  /** Returns the topmost drawing at a point. `reach` is the radius of the finger. */
  find([x, y]: Point, reach: number): Drawing | undefined {
    const at: Point = [x, y * this.height];
    return [...this.#figures.values()].reverse().find((figure) => figure.isAt(this.#context, at, reach))
      ?.drawing;
  }

  /**
   * Hides a drawing while the user moves it. Returns a function that shows it again, and returns whether the drawing
   * still exists.
   */
  hold(drawing: Drawing): () => boolean {
    const figure = this.#figures.get(keyOf(drawing))!;
    const show = (held?: Figure) => {
      this.#held = held;
      this.#paint(figure.box);
    };
    show(figure);
    return () => {
      show();
      return this.#figures.has(keyOf(drawing));
    };
  }

  /** Sets the width in pixels, and the height as a multiple of it. */
  resize(width: number, height: number) {
    Object.assign(this.canvas, { width, height: Math.round(width * height) });
    this.#context.scale(this.canvas.width, this.canvas.width);
    if (this.height !== height) {
      this.height = height;
      for (const [key, { drawing }] of this.#figures) this.#figures.set(key, new Figure(drawing, height));
    }
    this.#paint();
  }

  #paint(area: Box = { left: 0, top: 0, right: 1, bottom: this.height }) {
    const { width } = this.canvas;
    // whole pixels, because a clip within a pixel would leave a visible edge
    const [left, top] = [area.left, area.top].map((edge) => Math.floor(edge * width - 1) / width) as Point;
    const [right, bottom] = [area.right, area.bottom].map(
      (edge) => Math.ceil(edge * width + 1) / width,
    ) as Point;
    const context = this.#context;
    context.save();
    context.beginPath();
    context.rect(left, top, right - left, bottom - top);
    context.clip();
    context.clearRect(left, top, right - left, bottom - top);
    for (const figure of this.#figures.values()) {
      const { box } = figure;
      const isThere = box.left < right && box.right > left && box.top < bottom && box.bottom > top;
      if (isThere && figure !== this.#held) figure.paint(context, this.isOverlay);
    }
    context.restore();
  }
}
