import { clock } from '../../core/clock';
import { isTv } from '../../core/screen';
import { activeScope, controlsOf, focusOn, placeOf, reachable, TEXT } from './controls';
import type { Box } from './nearest';
import { markSeen, noteFocus, shouldIgnoreOk } from './sight';

/** The scope that had the focus last. */
let current: HTMLElement | undefined;
/** In each scope the control that had the focus last, where it was, and whether it is one that goes by itself. */
const left = new WeakMap<HTMLElement, { control: HTMLElement; box: Box; passes: boolean }>();
/** The focus was put somewhere for want of a better place, and nobody has pressed anything since. */
let provisional = false;
let looking = false;
const LOOK_EVERY = 100;
/** A control that is disabled for a moment gets the focus back. */
const COMES_BACK = 500;

/** The closest to a control that is gone; of those that touch it, the one that has taken its place. */
function nearestTo(box: Box, controls: HTMLElement[]): HTMLElement | undefined {
  const away = (control: HTMLElement) => {
    const { left, right, top, bottom } = placeOf(control);
    const aside = Math.max(0, left - box.right, box.left - right);
    const apart = Math.max(0, top - box.bottom, box.top - bottom);
    return Math.hypot(aside, apart) + Math.hypot(left - box.left, top - box.top) / 100;
  };
  return controls.sort((one, other) => away(one) - away(other))[0];
}

/**
 * Where the focus belongs in a scope: where it was, else where the page wants it, else on the first control that does no
 * harm.
 */
function placeIn(scope: HTMLElement, byKey: boolean): HTMLElement {
  const before = left.get(scope);
  const controls = controlsOf(scope);
  const opensKeyboard =
    !isTv.value && before?.control.matches(TEXT) && matchMedia('(pointer: coarse)').matches;
  if (before && reachable(before.control) && !opensKeyboard) return before.control;
  const wanted = controls.find((control) => control.matches('[data-autofocus]'));
  if (wanted && (!before || before.passes)) return wanted;
  if (!isTv.value && !byKey) return scope;
  if (before) return nearestTo(before.box, controls) ?? scope;
  const harmless = controls.filter((control) => !control.matches('[data-harm]'));
  const inside = harmless.find((control) => !control.closest('header, nav, [role=log]'));
  const tab = harmless.find((control) => control.matches('[role=tab]'));
  return inside ?? tab ?? harmless[0] ?? (byKey ? controls[0] : undefined) ?? scope;
}

/** Puts the focus where it belongs in a scope; `byKey` when somebody asked for it by a key. */
export function focusScope(scope: HTMLElement, byKey = false) {
  const place = placeIn(scope, byKey);
  current = scope;
  provisional = place === scope || (!byKey && place.closest('header, nav') !== null);
  if (place !== document.activeElement) focusOn(place);
  tell(scope, place);
}

/** What comes and goes by itself while people wait is nothing new to them, nor is what was there before. */
function tell(scope: HTMLElement, control: HTMLElement) {
  if (!scope.matches('[aria-busy=true]')) noteFocus(scope, control);
}

/** Whether an OK does nothing now to what has the focus. */
export function ignoresOk(): boolean {
  const scope = activeScope();
  const stillLoads = provisional && scope.querySelector('[data-loading]') !== null;
  return shouldIgnoreOk({
    isPending: stillLoads || scope.matches('[aria-busy=true]'),
    doesHarm: document.activeElement?.matches('[data-harm]'),
  });
}

/** Gives the focus to what the page on top wants it for, once what lay above has gone. */
export function focusWanted() {
  clock.after(0, () => {
    const wanted = controlsOf(activeScope()).find((control) => control.matches('[data-autofocus]'));
    if (!wanted) return;
    provisional = false;
    focusOn(wanted);
  });
}

/** Gives the focus to what it was meant for, if that has come meanwhile. */
export function retryFocus() {
  if (provisional) focusScope(activeScope());
}

/** Looks again, but not with every change. */
function lookAgain() {
  if (looking || !(isTv.value || current?.querySelector('[data-autofocus]'))) return;
  looking = true;
  clock.after(LOOK_EVERY, () => {
    looking = false;
    retryFocus();
  });
}

/** After a change of the page: the focus is in the scope on top, and on a TV never nowhere. */
export function settle() {
  const focused = document.activeElement;
  const scopes = document.querySelectorAll('[data-scope]');
  const lost = isTv.value && !current?.contains(focused);
  if (!lost && current === (scopes[scopes.length - 1] ?? document.body)) return provisional && lookAgain();
  const scope = activeScope();
  if (scope !== current && scope !== focused && scope.contains(focused)) current = scope;
  else if (scope !== current || lost) focusScope(scope);
}

/** For tests, which are faster than anybody: what stands there now has been seen. */
export function look() {
  settle();
  retryFocus();
  markSeen();
}

function remember(scope: HTMLElement, control: HTMLElement) {
  if (control === scope || provisional) return;
  const passes = control.closest('[data-passing]') !== null;
  left.set(scope, { control, box: placeOf(control), passes });
}

/** Remembers who has the focus, and brings it back when it left the scope on top. */
export function onFocus({ target }: FocusEvent) {
  const scope = activeScope();
  if (!scope.contains(target as HTMLElement)) return focusScope(scope);
  tell(scope, target as HTMLElement);
  remember(scope, target as HTMLElement);
}

/** What a key is pressed on may go away by that, and has moved since it got the focus. */
export function rememberFocused() {
  const scope = activeScope();
  const focused = document.activeElement as HTMLElement;
  if (scope.contains(focused)) remember(scope, focused);
}

/** What lost the focus last, to nothing else. */
let abandoned: EventTarget | null;

/** On a TV something takes the place of what had the focus and was disabled or hidden. */
export function onFocusOut({ target, relatedTarget }: FocusEvent) {
  if (relatedTarget || !isTv.value) return;
  abandoned = target;
  clock.after(COMES_BACK, () => abandoned === target && document.activeElement === document.body && settle());
}

/**
 * On a TV nothing brings the focus back from a web page within ours that has taken it by itself. One in which people
 * write gives it back (`data-takes-keys`).
 */
export function onBlur() {
  clock.after(0, () => {
    if (isTv.value && document.activeElement?.matches('iframe:not([data-takes-keys])'))
      focusScope(activeScope());
  });
}

/** Somebody pressed something: the focus is where they want it. */
export function keepFocus() {
  provisional = false;
}
