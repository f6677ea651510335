import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { activeScope, controlsOf, focusOn, MANY_LINES, placeOf, TEXT } from './controls';
import { type Box, type Direction, nearest } from './nearest';
import { focusScope, ignoresOk, keepFocus } from './scopes';
import { scrollerOf } from './scroller';
import { handleOtherKey, noteChangedAction, noteStrayLetter } from './sight';

const ARROWS: Record<string, Direction> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
/** Controls that a browser doesn't press by Enter itself. */
const PRESSED_HERE =
  'input[type=checkbox], input[type=radio], [tabindex]:not(button, a, input, textarea, [data-scope])';

const PRESSED_BY_SPACE = 'button, input[type=checkbox], input[type=radio]';

/** On a TV a text field takes the arrow keys and opens its keyboard only after Enter. */
let edited: HTMLElement | undefined;

/** Whether the keys of text go into a field now. */
const isTyped = (field: Element) => field.matches(TEXT) && (!isTv.value || field === edited);

/** Lets a text field of a TV be typed into: its keyboard opens when it gets the focus anew. */
export function edit(field: HTMLElement) {
  noteChangedAction();
  field.blur();
  field.focus();
  edited = field;
  field.addEventListener('blur', () => (edited = undefined), { once: true });
}

/** The field that was written in since it got the focus, also without its keyboard. */
let written: EventTarget | undefined;

export function noteWriting(field: EventTarget) {
  if (field === written) return;
  written = field;
  field.addEventListener('blur', () => (written = undefined), { once: true });
}

/** The on-screen keyboard goes with the Enter that ends a line; on a TV the field keeps the focus. */
function endTyping(field: HTMLElement) {
  if (field !== document.activeElement) return;
  if (!isTv.value && !matchMedia('(pointer: coarse)').matches) return;
  field.blur();
  if (!isTv.value) return;
  focusOn(field);
  noteChangedAction();
}

/** Scrolls by half of what is in sight, and answers whether that was not yet all. */
function scroll(scroller: Element, direction: Direction): boolean {
  const { clientWidth, clientHeight, scrollLeft, scrollTop } = scroller;
  const [x, y] = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] }[direction] as [number, number];
  const step = (x * clientWidth + y * clientHeight) / 2;
  scroller.scrollBy(x && step, y && step);
  const moved = scroller.scrollLeft - scrollLeft + scroller.scrollTop - scrollTop;
  if (moved) keepFocus();
  return Math.abs(moved) > Math.abs(step) - 1;
}

/** The next control may lie far below a long text, which people read on their way. */
function isFarOutside(control: Element, scroller: Element) {
  const box = placeOf(control);
  const port = scroller.getBoundingClientRect();
  const beyond = Math.max(port.top - box.bottom, box.top - port.bottom);
  return beyond > port.height / 2;
}

/** Whether a control is in sight in the lists around it; in the one that holds `from` all are. */
function isInSight(control: Element, from: Element): boolean {
  const { left, right, top, bottom } = placeOf(control);
  return (['x', 'y'] as const).every((axis) => {
    const scroller = scrollerOf(control.parentElement, axis);
    if (!scroller || scroller.contains(from)) return true;
    const port = scroller.getBoundingClientRect();
    return axis === 'y' ? top < port.bottom && bottom > port.top : left < port.right && right > port.left;
  });
}

/** What people see as the control: with a box to tick also the words beside it. */
const boxOf = (control: Element) => placeOf(control.closest('label') ?? control);

/** Where an arrow key leads in a part of the page. */
function nextIn(part: Element, from: Element, direction: Direction): HTMLElement | undefined {
  const boxes = controlsOf(part)
    .filter((control) => control !== from)
    .map((control) => [control, boxOf(control)] as [HTMLElement, Box]);
  for (;;) {
    const next = nearest<HTMLElement>(boxOf(from), boxes, direction);
    if (!next || isInSight(next, from)) return next;
    boxes.splice(
      boxes.findIndex(([control]) => control === next),
      1,
    );
  }
}

/**
 * From above or below, a row of buttons is entered at the one that a page wants to have the focus, and a title bar at its
 * other end than at what drops everything.
 */
function wantedBeside(control: HTMLElement): HTMLElement {
  const bar = control.matches('[data-drops]') && control.closest('header');
  if (bar) return controlsOf(bar).pop() ?? control;
  const wanted = control.parentElement?.querySelector<HTMLElement>(':scope > [data-autofocus]:enabled');
  return wanted && wanted.offsetTop === control.offsetTop ? wanted : control;
}

/** Moves the focus as an arrow key does: in the list around it as long as that goes on, then out of it. */
export function moveFocus(direction: Direction) {
  const scope = activeScope();
  const from = document.activeElement as HTMLElement;
  if (from === scope || !scope.contains(from)) return focusScope(scope, true);
  const axis = direction === 'up' || direction === 'down' ? 'y' : 'x';
  const go = (next: HTMLElement) => {
    keepFocus();
    focusOn(axis === 'y' ? wantedBeside(next) : next);
  };
  // A wheel turns itself.
  let scroller = scrollerOf(from.matches('[role=spinbutton]') ? from.parentElement : from, axis);
  for (; scroller && scope.contains(scroller); scroller = scrollerOf(scroller.parentElement, axis)) {
    const next = nextIn(scroller, from, direction);
    if (next && !isFarOutside(next, scroller)) return go(next);
    if (scroll(scroller, direction) || next) return;
  }
  const next = nextIn(scope, from, direction);
  if (next) return go(next);
  const { left, right, top, bottom } = scope.getBoundingClientRect();
  const middle = scrollerOf(document.elementFromPoint((left + right) / 2, (top + bottom) / 2), axis);
  if (middle) scroll(middle, direction);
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
  if (!isTyped(field) || (upOrDown && !field.matches(MANY_LINES))) {
    event.preventDefault();
    return moveFocus(direction);
  }
  // The field has the key first; where its caret can't go on, the focus does. Some web views move that themselves.
  const before = caret(field);
  clock.after(0, () => {
    const stayed = caret(field).every((place, at) => place === before[at]);
    handleOtherKey(() => stayed && document.activeElement === field && moveFocus(direction));
  });
}

function pressEnter(event: KeyboardEvent) {
  const control = document.activeElement as HTMLElement;
  if (!control.matches('[data-scope]')) keepFocus();
  const leadsOn = control === written && control.matches('[enterkeyhint]');
  if (control.matches(TEXT) && !isTyped(control) && !leadsOn) {
    event.preventDefault();
    edit(control);
  } else if (control.matches(PRESSED_HERE)) {
    event.preventDefault();
    control.click();
  } else if (control.matches(TEXT) && !control.matches(MANY_LINES)) {
    clock.after(0, () => endTyping(control));
  }
}

function tab(event: KeyboardEvent) {
  const controls = controlsOf(activeScope());
  const at = controls.indexOf(document.activeElement as HTMLElement);
  const next = event.shiftKey ? (at > 0 ? at : controls.length) - 1 : (at + 1) % controls.length;
  event.preventDefault();
  keepFocus();
  if (controls[next]) focusOn(controls[next]);
}

/**
 * Returns whether to ignore a key. Held down, Enter, Escape and the space bar count once. Enter and the space bar press
 * nothing that has only just appeared.
 */
export function isMistaken({ key, repeat, isComposing }: KeyboardEvent): boolean {
  const focused = document.activeElement as HTMLElement;
  if (key === 'Escape') return repeat;
  if (key === ' ') return focused.matches(PRESSED_BY_SPACE) && (repeat || ignoresOk());
  if (key !== 'Enter' || isComposing) return false;
  const writesLines = isTyped(focused) && focused.matches(MANY_LINES);
  return repeat ? !writesLines : ignoresOk();
}

function steer(event: KeyboardEvent) {
  const direction = ARROWS[event.key];
  if (event.defaultPrevented) return keepFocus();
  if (event.isComposing || event.ctrlKey || event.altKey || event.metaKey) return;
  if (direction && !event.shiftKey) arrow(event, direction);
  else if (event.key === 'Enter') pressEnter(event);
  else if (event.key === 'Tab') tab(event);
  else if (event.key === 'Escape') {
    // A web view of a TV takes the focus away itself.
    event.preventDefault();
    navigation.back();
  }
}

/** A letter outside a text field: the user is typing and hasn't noticed that the field has lost the focus. */
const isStrayLetter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  /^\p{L}$/u.test(key) && !ctrlKey && !altKey && !metaKey && !document.activeElement?.matches(TEXT);

export function onKey(event: KeyboardEvent) {
  if (event.key === 'Enter') steer(event);
  else if (isStrayLetter(event)) noteStrayLetter();
  else handleOtherKey(() => steer(event));
}
