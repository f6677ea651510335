import { clock } from '../../core/clock';
import { navigation } from '../../core/navigation';
import { isTv } from '../../core/screen';
import { activeScope, boxOf, controlsOf, focusOn, MULTI_LINE, TEXT_FIELD } from './controls';
import { type Box, type Direction, nearest } from './nearest';
import { handleOtherKey, noteChangedAction, noteStrayLetter } from './reactionTime';
import { focusScope, ignoresEnter, keepFocus } from './scopes';
import { scrollerOf } from './scroller';

const ARROWS: Record<string, Direction> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
/** Controls that the browser doesn't click on Enter. `handleEnter` does. */
const NOT_CLICKED_BY_ENTER =
  'input[type=checkbox], input[type=radio], [tabindex]:not(button, a, input, textarea, [data-scope])';
const CLICKED_BY_SPACE = 'button, input[type=checkbox], input[type=radio]';

/** On a TV, the text field whose keyboard Enter has opened. Arrow keys move the caret in it, and leave other fields. */
let editedField: HTMLElement | undefined;

/** Whether typed characters go into this field now. */
const isEdited = (field: Element) => field.matches(TEXT_FIELD) && (!isTv.value || field === editedField);

/** Opens the on-screen keyboard of a TV for a text field. For that, the field has to get the focus again. */
export function edit(field: HTMLElement) {
  noteChangedAction();
  field.blur();
  field.focus();
  editedField = field;
  field.addEventListener('blur', () => (editedField = undefined), { once: true });
}

/**
 * The text field that has changed since it got the focus, by keyboard or by voice. The next Enter submits it, instead
 * of opening the keyboard.
 */
let changedField: EventTarget | undefined;

export function noteTextChange(field: EventTarget) {
  if (field === changedField) return;
  changedField = field;
  field.addEventListener('blur', () => (changedField = undefined), { once: true });
}

/** Closes the on-screen keyboard after an Enter in a single-line field. On a TV, the field keeps the focus. */
function endEditing(field: HTMLElement) {
  if (field !== document.activeElement) return;
  if (!isTv.value && !matchMedia('(pointer: coarse)').matches) return;
  field.blur();
  if (!isTv.value) return;
  focusOn(field);
  noteChangedAction();
}

/** Scrolls by half of the visible size. Returns false if the end was closer than that. */
function scroll(scroller: Element, direction: Direction): boolean {
  const { clientWidth, clientHeight, scrollLeft, scrollTop } = scroller;
  const [x, y] = { up: [0, -1], down: [0, 1], left: [-1, 0], right: [1, 0] }[direction] as [number, number];
  const step = (x * clientWidth + y * clientHeight) / 2;
  scroller.scrollBy(x && step, y && step);
  const distance = scroller.scrollLeft - scrollLeft + scroller.scrollTop - scrollTop;
  if (distance) keepFocus();
  return Math.abs(distance) > Math.abs(step) - 1;
}

/** Whether a control is so far outside the visible part that the user should first see what is in between. */
function isFarOutside(control: Element, scroller: Element) {
  const box = boxOf(control);
  const viewport = scroller.getBoundingClientRect();
  const distance = Math.max(viewport.top - box.bottom, box.top - viewport.bottom);
  return distance > viewport.height / 2;
}

/**
 * Whether a control isn't scrolled out of view. A scroller that also contains `from` doesn't matter, because it scrolls
 * to the control that gets the focus.
 */
function isInView(control: Element, from: Element): boolean {
  const { left, right, top, bottom } = boxOf(control);
  return (['x', 'y'] as const).every((axis) => {
    const scroller = scrollerOf(control.parentElement, axis);
    if (!scroller || scroller.contains(from)) return true;
    const viewport = scroller.getBoundingClientRect();
    return axis === 'y'
      ? top < viewport.bottom && bottom > viewport.top
      : left < viewport.right && right > viewport.left;
  });
}

/** The box of a control together with its label. */
const labelledBoxOf = (control: Element) => boxOf(control.closest('label') ?? control);

/** Returns the control within `part` to which an arrow key leads. */
function nextIn(part: Element, from: Element, direction: Direction): HTMLElement | undefined {
  const boxes = controlsOf(part)
    .filter((control) => control !== from)
    .map((control) => [control, labelledBoxOf(control)] as [HTMLElement, Box]);
  for (;;) {
    const next = nearest<HTMLElement>(labelledBoxOf(from), boxes, direction);
    if (!next || isInView(next, from)) return next;
    boxes.splice(
      boxes.findIndex(([control]) => control === next),
      1,
    );
  }
}

/**
 * Returns the control that gets the focus when the up or down key leads to `control`. In a row of buttons, that is the
 * one with `data-autofocus`. In a title bar, it is the last button instead of 取消.
 */
function preferredInRow(control: HTMLElement): HTMLElement {
  const bar = control.matches('[data-drops]') && control.closest('header');
  if (bar) return controlsOf(bar).pop() ?? control;
  const preferred = control.parentElement?.querySelector<HTMLElement>(':scope > [data-autofocus]:enabled');
  return preferred && preferred.offsetTop === control.offsetTop ? preferred : control;
}

/** Moves the focus as an arrow key does. It leaves a scrollable element only at the end of its content. */
export function moveFocus(direction: Direction) {
  const scope = activeScope();
  const from = document.activeElement as HTMLElement;
  if (from === scope || !scope.contains(from)) return focusScope(scope, true);
  const axis = direction === 'up' || direction === 'down' ? 'y' : 'x';
  const moveTo = (next: HTMLElement) => {
    keepFocus();
    focusOn(axis === 'y' ? preferredInRow(next) : next);
  };
  // A wheel handles its own scrolling.
  let scroller = scrollerOf(from.matches('[role=spinbutton]') ? from.parentElement : from, axis);
  for (; scroller && scope.contains(scroller); scroller = scrollerOf(scroller.parentElement, axis)) {
    const next = nextIn(scroller, from, direction);
    if (next && !isFarOutside(next, scroller)) return moveTo(next);
    if (scroll(scroller, direction) || next) return;
  }
  const next = nextIn(scope, from, direction);
  if (next) return moveTo(next);
  const { left, right, top, bottom } = scope.getBoundingClientRect();
  const middleScroller = scrollerOf(document.elementFromPoint((left + right) / 2, (top + bottom) / 2), axis);
  if (middleScroller) scroll(middleScroller, direction);
}

function caretOf(field: Element): unknown[] {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
    return [field.selectionStart, field.selectionEnd];
  const selection = getSelection();
  return [selection?.focusNode, selection?.focusOffset];
}

function handleArrow(event: KeyboardEvent, direction: Direction) {
  const field = document.activeElement as HTMLElement;
  const isVertical = direction === 'up' || direction === 'down';
  if (!isEdited(field) || (isVertical && !field.matches(MULTI_LINE))) {
    event.preventDefault();
    return moveFocus(direction);
  }
  // The browser moves the caret first. If the caret was already at its end, the focus moves instead, unless the web
  // view has moved it.
  const before = caretOf(field);
  clock.after(0, () => {
    const hasStayed = caretOf(field).every((place, at) => place === before[at]);
    handleOtherKey(() => hasStayed && document.activeElement === field && moveFocus(direction));
  });
}

function handleEnter(event: KeyboardEvent) {
  const control = document.activeElement as HTMLElement;
  if (!control.matches('[data-scope]')) keepFocus();
  const shouldSubmit = control === changedField && control.matches('[enterkeyhint]');
  if (control.matches(TEXT_FIELD) && !isEdited(control) && !shouldSubmit) {
    event.preventDefault();
    edit(control);
  } else if (control.matches(NOT_CLICKED_BY_ENTER)) {
    event.preventDefault();
    control.click();
  } else if (control.matches(TEXT_FIELD) && !control.matches(MULTI_LINE)) {
    clock.after(0, () => endEditing(control));
  }
}

function handleTab(event: KeyboardEvent) {
  const controls = controlsOf(activeScope());
  const at = controls.indexOf(document.activeElement as HTMLElement);
  const next = event.shiftKey ? (at > 0 ? at : controls.length) - 1 : (at + 1) % controls.length;
  event.preventDefault();
  keepFocus();
  if (controls[next]) focusOn(controls[next]);
}

/** Whether an input method handles this key. For the key that ends a composition, Safari only sets the code 229. */
const isForInputMethod = ({ isComposing, keyCode }: KeyboardEvent) => isComposing || keyCode === 229;

/**
 * Returns whether to ignore a key. While Enter, Escape or the space bar is held down, only its first event counts.
 * Enter and the space bar are also ignored if the focused control has only just appeared.
 */
export function shouldIgnoreKey(event: KeyboardEvent): boolean {
  const { key, repeat } = event;
  const focused = document.activeElement as HTMLElement;
  if (key === 'Escape') return repeat;
  if (key === ' ') return focused.matches(CLICKED_BY_SPACE) && (repeat || ignoresEnter());
  if (key !== 'Enter' || isForInputMethod(event)) return false;
  const startsNewLines = isEdited(focused) && focused.matches(MULTI_LINE);
  return repeat ? !startsNewLines : ignoresEnter();
}

function handleKey(event: KeyboardEvent) {
  const direction = ARROWS[event.key];
  if (event.defaultPrevented) return keepFocus();
  if (isForInputMethod(event) || event.ctrlKey || event.altKey || event.metaKey) return;
  if (direction && !event.shiftKey) handleArrow(event, direction);
  else if (event.key === 'Enter') handleEnter(event);
  else if (event.key === 'Tab') handleTab(event);
  else if (event.key === 'Escape') {
    // Otherwise the web view of a TV removes the focus.
    event.preventDefault();
    navigation.back();
  }
}

/** A letter outside a text field: the user is typing and hasn't noticed that the field has lost the focus. */
const isStrayLetter = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  /^\p{L}$/u.test(key) && !ctrlKey && !altKey && !metaKey && !document.activeElement?.matches(TEXT_FIELD);

export function onKeyDown(event: KeyboardEvent) {
  if (event.key === 'Enter') handleKey(event);
  else if (isStrayLetter(event)) noteStrayLetter();
  else handleOtherKey(() => handleKey(event));
}
