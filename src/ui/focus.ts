import { clock } from '../core/clock';
import { navigation } from '../core/navigation';
import { isTv } from '../core/screen';
import { type Box, type Direction, nearest } from './nearest';
import { scrollerOf } from './scroller';

const ARROWS: Record<string, Direction> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};
const CONTROLS = 'button, a[href], input, textarea, select, iframe, [tabindex], [contenteditable]';
const TEXT =
  'input:not([type=checkbox], [type=radio], [type=range], [type=file]), textarea, [contenteditable]';
const MANY_LINES = 'textarea, [contenteditable]';
/** Controls that a browser doesn't press by Enter itself. */
const PRESSED_HERE =
  'input[type=checkbox], input[type=radio], [role][tabindex]:not(button, a, input, textarea)';

/** The scope that had the focus last. */
let current: HTMLElement | undefined;
/** In each scope the control that had the focus last, and where it was. */
const left = new WeakMap<HTMLElement, { control: HTMLElement; box: Box }>();
/** The focus was put somewhere for want of a better place, and nobody has pressed a key since. */
let provisional = false;
/** On a TV a text field takes the arrow keys and opens its keyboard only after Enter. */
let edited: HTMLElement | undefined;

function activeScope(): HTMLElement {
  const scopes = document.querySelectorAll<HTMLElement>('[data-scope]');
  for (let at = scopes.length - 1; at >= 0; at--)
    if (scopes[at]?.getClientRects().length) return scopes[at] as HTMLElement;
  return document.body;
}

const reachable = (control: HTMLElement) =>
  control.isConnected &&
  control.tabIndex >= 0 &&
  !control.matches(':disabled') &&
  !control.closest('[aria-hidden=true]') &&
  control.getClientRects().length > 0 &&
  getComputedStyle(control).visibility !== 'hidden';

const controlsOf = (scope: HTMLElement) =>
  [...scope.querySelectorAll<HTMLElement>(CONTROLS)].filter(reachable);

function keepKeyboardShut(field: HTMLElement) {
  const { inputMode } = field;
  field.inputMode = 'none';
  field.addEventListener('blur', () => Object.assign(field, { inputMode }), { once: true });
}

function focus(control: HTMLElement) {
  if (isTv.value && control.matches(TEXT)) keepKeyboardShut(control);
  if (!control.matches('[data-scope]')) control.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  control.focus({ preventScroll: true });
}

/** Lets a text field of a TV be typed into: its keyboard opens when it gets the focus anew. */
function edit(field: HTMLElement) {
  field.blur();
  field.focus();
  edited = field;
}

function nearestTo(box: Box, controls: HTMLElement[]): HTMLElement | undefined {
  const away = (control: HTMLElement) => {
    const { left, top } = control.getBoundingClientRect();
    return Math.hypot(left - box.left, top - box.top);
  };
  return controls.sort((one, other) => away(one) - away(other))[0];
}

/** Where the focus belongs in a scope: where it was, else where the page wants it, else on the first control. */
function placeIn(scope: HTMLElement, byKey: boolean): HTMLElement {
  const before = left.get(scope);
  const controls = controlsOf(scope);
  const opensKeyboard =
    !isTv.value && before?.control.matches(TEXT) && matchMedia('(pointer: coarse)').matches;
  if (before && reachable(before.control) && !opensKeyboard) return before.control;
  const wanted = controls.find((control) => control.matches('[data-autofocus]'));
  if (wanted && !before) return wanted;
  if (!isTv.value && !byKey) return scope;
  if (before) return nearestTo(before.box, controls) ?? scope;
  return controls.find((control) => !control.closest('header, nav')) ?? controls[0] ?? scope;
}

function enter(scope: HTMLElement, byKey = false) {
  current = scope;
  const place = placeIn(scope, byKey);
  provisional = !byKey && (place === scope || Boolean(place.closest('header, nav')));
  if (place !== document.activeElement) focus(place);
}

/** After a change of the page: the focus is in the scope on top, and on a TV never nowhere. */
function settle() {
  const focused = document.activeElement;
  const scopes = document.querySelectorAll('[data-scope]');
  const calm = isTv.value ? !provisional && current?.contains(focused) : true;
  if (calm && current === (scopes[scopes.length - 1] ?? document.body)) return;
  const scope = activeScope();
  if (scope !== current && scope !== focused && scope.contains(focused)) current = scope;
  else if (scope !== current || !calm) enter(scope);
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

function move(direction: Direction) {
  const scope = activeScope();
  const from = document.activeElement as HTMLElement;
  if (from === scope || !scope.contains(from)) return enter(scope, true);
  const others = controlsOf(scope).filter((control) => control !== from);
  const boxes = others.map((control) => [control, control.getBoundingClientRect()] as [HTMLElement, Box]);
  const axis = direction === 'up' || direction === 'down' ? 'y' : 'x';
  const next = nearest(from.getBoundingClientRect(), boxes, direction);
  const scroller = next && scrollerOf(next.parentElement, axis);
  if (next && !(scroller && isFarOutside(next, scroller))) return focus(next);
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
    return move(direction);
  }
  // The field has the key first; where its caret can't go on, the focus does.
  const before = caret(field);
  clock.after(0, () => {
    const stayed = caret(field).every((place, at) => place === before[at]);
    if (stayed && document.activeElement === field) move(direction);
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
  if (controls[next]) focus(controls[next]);
}

function onKey(event: KeyboardEvent) {
  provisional = false;
  if (event.defaultPrevented || event.isComposing || event.ctrlKey || event.altKey || event.metaKey) return;
  const direction = ARROWS[event.key];
  if (direction && !event.shiftKey) arrow(event, direction);
  else if (event.key === 'Enter') pressEnter(event);
  else if (event.key === 'Tab') tab(event);
  else if (event.key === 'Escape') navigation.back();
}

function onFocus({ target }: FocusEvent) {
  const control = target as HTMLElement;
  const scope = activeScope();
  if (!scope.contains(control)) return enter(scope);
  if (control !== edited) edited = undefined;
  if (control !== scope && !provisional) left.set(scope, { control, box: control.getBoundingClientRect() });
}

/**
 * Moves the focus by the arrow keys to the nearest control, and keeps it in the scope on top: of all visible
 * elements with `data-scope` the last in the document. A new one takes the focus (`data-autofocus` says where), and
 * the one below gets it back. A control that needs an arrow key itself prevents the key's default.
 */
export function steerFocus(signal?: AbortSignal) {
  document.addEventListener('keydown', onKey, { signal });
  document.addEventListener('focusin', onFocus, { signal });
  const changes = new MutationObserver(settle);
  changes.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'data-scope'],
  });
  signal?.addEventListener('abort', () => changes.disconnect());
  settle();
}
