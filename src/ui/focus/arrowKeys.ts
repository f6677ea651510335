import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { activeScope, controlsOf, focusOn, MANY_LINES, TEXT } from './controls';
import { type Box, type Direction, nearest } from './nearest';
import { enter, stayHere } from './scopes';
import { scrollerOf } from './scroller';

const ARROWS: Record<string, Direction> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
/** Controls that a browser doesn't press by Enter itself. */
const PRESSED_HERE =
  'input[type=checkbox], input[type=radio], [role][tabindex]:not(button, a, input, textarea, [data-scope])';

/** On a TV a text field takes the arrow keys and opens its keyboard only after Enter. */
let edited: HTMLElement | undefined;

/** Lets a text field of a TV be typed into: its keyboard opens when it gets the focus anew. */
function edit(field: HTMLElement) {
  field.blur();
  field.focus();
  edited = field;
  field.addEventListener('blur', () => (edited = undefined), { once: true });
}

function scroll(scroller: Element | undefined, direction: Direction) {
  if (!scroller) return;
  const step = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] }[direction] as [number, number];
  scroller.scrollBy((step[0] * scroller.clientWidth) / 2, (step[1] * scroller.clientHeight) / 2);
}

/** The next control may lie far below a long text, which people read on their way. */
function isFarOutside(control: Element, scroller: Element) {
  const box = control.getBoundingClientRect();
  const port = scroller.getBoundingClientRect();
  const beyond = Math.max(port.top - box.bottom, box.top - port.bottom);
  return beyond > port.height / 2;
}

/** Moves the focus as an arrow key does. */
export function moveFocus(direction: Direction) {
  const scope = activeScope();
  const from = document.activeElement as HTMLElement;
  if (from === scope || !scope.contains(from)) return enter(scope, true);
  const others = controlsOf(scope).filter((control) => control !== from);
  const boxes = others.map((control) => [control, control.getBoundingClientRect()] as [HTMLElement, Box]);
  const axis = direction === 'up' || direction === 'down' ? 'y' : 'x';
  const next = nearest(from.getBoundingClientRect(), boxes, direction);
  const scroller = next && scrollerOf(next.parentElement, axis);
  if (next && !(scroller && isFarOutside(next, scroller))) return focusOn(next);
  const { left, right, top, bottom } = scope.getBoundingClientRect();
  const middle = document.elementFromPoint((left + right) / 2, (top + bottom) / 2);
  scroll(scroller ?? scrollerOf(from, axis) ?? scrollerOf(middle, axis), direction);
}

function caret(field: Element): unknown[] {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
    return [field.selectionStart, field.selectionEnd];
  const selection = getSelection();
  return [selection?.focusNode, selection?.focusOffset];
}

function arrow(event: KeyboardEvent, direction: Direction) {
  const field = document.activeElement as HTMLElement;
  const upOrDown = direction === 'up' || direction === 'down';
  const types = field.matches(TEXT) && (!isTv.value || edited === field);
  if (!types || (upOrDown && !field.matches(MANY_LINES))) {
    event.preventDefault();
    return moveFocus(direction);
  }
  // The field has the key first; where its caret can't go on, the focus does.
  const before = caret(field);
  clock.after(0, () => {
    const stayed = caret(field).every((place, at) => place === before[at]);
    if (stayed && document.activeElement === field) moveFocus(direction);
  });
}

function pressEnter(event: KeyboardEvent) {
  const control = event.target as HTMLElement;
  if (isTv.value && control.matches(TEXT) && edited !== control) {
    event.preventDefault();
    edit(control);
  } else if (event.repeat && !control.matches(MANY_LINES)) {
    event.preventDefault();
  } else if (control.matches(PRESSED_HERE)) {
    event.preventDefault();
    control.click();
  }
}

function tab(event: KeyboardEvent) {
  const controls = controlsOf(activeScope());
  const at = controls.indexOf(document.activeElement as HTMLElement);
  const next = event.shiftKey ? (at > 0 ? at : controls.length) - 1 : (at + 1) % controls.length;
  event.preventDefault();
  if (controls[next]) focusOn(controls[next]);
}

export function onKey(event: KeyboardEvent) {
  stayHere();
  if (event.defaultPrevented || event.isComposing || event.ctrlKey || event.altKey || event.metaKey) return;
  const direction = ARROWS[event.key];
  if (direction && !event.shiftKey) arrow(event, direction);
  else if (event.key === 'Enter') pressEnter(event);
  else if (event.key === 'Tab') tab(event);
  else if (event.key === 'Escape') {
    // A web view of a TV takes the focus away itself.
    event.preventDefault();
    navigation.back();
  }
}
