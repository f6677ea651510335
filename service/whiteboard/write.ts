import { LINE_HEIGHT, lengthOf, type Point } from './drawing';
import type { Surface } from './Surface';
import type { Pen } from './tools';

const MAX_TEXT_LENGTH = 200;
/** A field near the right edge is moved to the left, so that a line has room for this many characters. */
const MIN_LINE_LENGTH = 8;

export const isWriting = ({ element }: Surface) => element.querySelector('textarea') !== null;

/**
 * Opens a text field at this point. When the field loses the focus, its text becomes a drawing, and `done` is called.
 */
export function write(pen: Pen, [x, y]: Point, done: () => void) {
  const { element, sheet } = pen.surface;
  const { width, ...drawing } = pen.newDrawing('text');
  const size = 0.025 * Math.max(1, sheet.height) + width;
  const left = Math.max(0, Math.min(x, 1 - size * MIN_LINE_LENGTH));
  let top = y;
  const field = element.appendChild(document.createElement('textarea'));
  Object.assign(field.style, {
    left: `${left * 100}%`,
    width: `${(1 - left) * 100}%`,
    color: drawing.colour,
    font: `${size}em/${LINE_HEIGHT} sans-serif`,
  });
  field.maxLength = MAX_TEXT_LENGTH;
  /** Adapts the height of the field to its text. At the bottom of the board, it grows upwards. */
  const grow = () => {
    field.style.height = '0';
    const height = field.scrollHeight / element.clientHeight;
    top = Math.max(0, Math.min(top, 1 - height));
    Object.assign(field.style, { top: `${top * 100}%`, height: `${height * 100}%` });
  };
  field.oninput = grow;
  field.onkeydown = ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) field.blur();
  };
  field.onblur = () => {
    const lines = linesOf(field);
    field.remove();
    const corner: Point = [
      left + size * lengthOf(lines),
      top + (size * LINE_HEIGHT * lines.length) / sheet.height,
    ];
    const text = lines.join('\n');
    if (text.trim()) pen.add({ ...drawing, width: 0, text, points: [[left, top], corner] });
    else pen.show();
    done();
  };
  grow();
  field.focus();
}

/** Returns the lines as the field has wrapped them, so that all boards wrap the text in the same way. */
function linesOf(field: HTMLTextAreaElement): string[] {
  const copy = field.parentElement!.appendChild(document.createElement('div'));
  copy.style.cssText = field.style.cssText;
  copy.textContent = field.value;
  const range = document.createRange();
  const lines: string[] = [];
  let height = Number.NEGATIVE_INFINITY;
  let at = 0;
  for (const character of field.value) {
    range.setStart(copy.firstChild!, at);
    at += character.length;
    range.setEnd(copy.firstChild!, at);
    const { top } = range.getBoundingClientRect();
    if (top > height + 1) lines.push('');
    height = top;
    if (character !== '\n') lines[lines.length - 1] += character;
  }
  copy.remove();
  return lines.map((line) => line.trimEnd());
}
