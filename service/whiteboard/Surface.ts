import { type Drawing, Figure, type Point } from './drawing';
import { Sheet } from './Sheet';

/** Rounds a coordinate to about a tenth of a pixel. */
const rounded = (part: number) => Math.round(part * 1e4) / 1e4;

/** The visible board: a canvas with the finished drawings, and one in front of it for the current drawing. */
export class Surface {
  readonly sheet: Sheet;
  readonly #currentContext: CanvasRenderingContext2D;

  constructor(
    readonly element: HTMLElement,
    [finished, moving]: HTMLCanvasElement[],
    private readonly isOverlay: boolean,
  ) {
    this.sheet = new Sheet(finished!, isOverlay);
    this.#currentContext = moving!.getContext('2d')!;
  }

  set background(colour: string) {
    this.element.style.background = colour;
  }

  /** Adapts the board to the window. If it has drawings, it keeps its proportions and is centred. */
  layOut() {
    if (!innerWidth || !innerHeight) return;
    const isFree = this.isOverlay || this.sheet.isEmpty;
    const shape = isFree ? innerHeight / innerWidth : this.sheet.height;
    const width = Math.min(innerWidth, innerHeight / shape);
    const style = { width: `${width}px`, height: `${width * shape}px`, fontSize: `${width}px` };
    Object.assign(this.element.style, style);
    this.sheet.resize(width * devicePixelRatio, shape);
    const { canvas } = this.sheet;
    Object.assign(this.#currentContext.canvas, { width: canvas.width, height: canvas.height });
    this.#currentContext.scale(canvas.width, canvas.width);
  }

  /** Shows the current drawing, or none. */
  paint(drawing?: Drawing) {
    this.#currentContext.clearRect(0, 0, 1, this.sheet.height);
    if (drawing) new Figure(drawing, this.sheet.height).paint(this.#currentContext);
  }

  placeOf({ clientX, clientY }: MouseEvent): Point {
    const { left, top, width, height } = this.element.getBoundingClientRect();
    return [rounded((clientX - left) / width), rounded((clientY - top) / height)];
  }
}
