import { clock } from '../../core/clock';
import { isTv } from '../../core/screen';
import { activeScope, boxOf, controlsOf, focusOn, isFocusable, TEXT_FIELD } from './controls';
import type { Box } from './nearest';
import { markSeen, noteFocus, shouldIgnoreEnter } from './reactionTime';

/** A disabled control may be enabled again within this time. Then it keeps the focus. */
const DISABLED_GRACE_MS = 500;
const RETRY_INTERVAL_MS = 100;

/** The scope that has the focus, or had it last. */
let currentScope: HTMLElement | undefined;

interface LastFocus {
  control: HTMLElement;
  box: Box;
  /** The control was on a temporary card (`data-passing`), after which the control with `data-autofocus` gets the focus. */
  isOnCard: boolean;
}
/** The control of each scope that had the focus last. */
const lastFocus = new WeakMap<HTMLElement, LastFocus>();

/** The focus is on a substitute, such as 返回 while the page loads, and the user hasn't pressed a key since. */
let isProvisional = false;
let isRetryPending = false;

/** Returns the control closest to the `box` of a removed one. If several touch it, their upper left corners decide. */
function closestTo(box: Box, controls: HTMLElement[]): HTMLElement | undefined {
  const distanceTo = (control: HTMLElement) => {
    const { left, right, top, bottom } = boxOf(control);
    const x = Math.max(0, left - box.right, box.left - right);
    const y = Math.max(0, top - box.bottom, box.top - bottom);
    return Math.hypot(x, y) + Math.hypot(left - box.left, top - box.top) / 100;
  };
  return controls.sort((one, other) => distanceTo(one) - distanceTo(other))[0];
}

/**
 * Returns the control that should get the focus in a scope: the last focused one, else the one with `data-autofocus`,
 * else the first one without `data-harm`. Returns the scope itself if there is none, or if the user doesn't use keys.
 */
function controlToFocus(scope: HTMLElement, byKey: boolean): HTMLElement {
  const last = lastFocus.get(scope);
  const controls = controlsOf(scope);
  const opensKeyboard =
    !isTv.value && last?.control.matches(TEXT_FIELD) && matchMedia('(pointer: coarse)').matches;
  if (last && isFocusable(last.control) && !opensKeyboard) return last.control;
  const autofocus = controls.find((control) => control.matches('[data-autofocus]'));
  if (autofocus && (!last || last.isOnCard)) return autofocus;
  if (!isTv.value && !byKey) return scope;
  if (last) return closestTo(last.box, controls) ?? scope;
  const harmless = controls.filter((control) => !control.matches('[data-harm]'));
  const inBody = harmless.find((control) => !control.closest('header, nav, [role=log]'));
  const tab = harmless.find((control) => control.matches('[role=tab]'));
  return inBody ?? tab ?? harmless[0] ?? (byKey ? controls[0] : undefined) ?? scope;
}

/** Moves the focus into a scope. `byKey`: the user has pressed a key for that. */
export function focusScope(scope: HTMLElement, byKey = false) {
  const control = controlToFocus(scope, byKey);
  currentScope = scope;
  isProvisional = control === scope || (!byKey && control.closest('header, nav') !== null);
  if (control !== document.activeElement) focusOn(control);
  reportFocus(scope, control);
}

/**
 * Starts the time in which Enter is ignored if the focus has moved. A busy indicator doesn't start it, because the user
 * has nothing to read there, and already knows the page behind it.
 */
function reportFocus(scope: HTMLElement, control: HTMLElement) {
  if (!scope.matches('[aria-busy=true]')) noteFocus(scope, control);
}

/** Returns whether an Enter does nothing to the focused control now. */
export function ignoresEnter(): boolean {
  const scope = activeScope();
  const isLoading = isProvisional && scope.querySelector('[data-loading]') !== null;
  return shouldIgnoreEnter({
    isPending: isLoading || scope.matches('[aria-busy=true]'),
    doesHarm: document.activeElement?.matches('[data-harm]'),
  });
}

/** Focuses the control with `data-autofocus` once the current task has ended, for example after a dialog has closed. */
export function focusAutofocus() {
  clock.after(0, () => {
    const control = controlsOf(activeScope()).find((one) => one.matches('[data-autofocus]'));
    if (!control) return;
    isProvisional = false;
    focusOn(control);
  });
}

/** Moves the focus from a substitute to the right control if that exists by now. */
export function retryFocus() {
  if (isProvisional) focusScope(activeScope());
}

/** Limits how often a loading page is searched for the right control. */
function scheduleRetry() {
  if (isRetryPending || !(isTv.value || currentScope?.querySelector('[data-autofocus]'))) return;
  isRetryPending = true;
  clock.after(RETRY_INTERVAL_MS, () => {
    isRetryPending = false;
    retryFocus();
  });
}

/** Moves the focus into the top scope after the document has changed. On a TV, some control always has the focus. */
export function updateFocus() {
  const focused = document.activeElement;
  const scopes = document.querySelectorAll('[data-scope]');
  const isLost = isTv.value && !currentScope?.contains(focused);
  if (!isLost && currentScope === (scopes[scopes.length - 1] ?? document.body))
    return isProvisional && scheduleRetry();
  const scope = activeScope();
  if (scope !== currentScope && scope !== focused && scope.contains(focused)) currentScope = scope;
  else if (scope !== currentScope || isLost) focusScope(scope);
}

/**
 * For tests, which press keys faster than people. Enter is ignored on new controls at first, and this ends that time.
 */
export function look() {
  updateFocus();
  retryFocus();
  markSeen();
}

function remember(scope: HTMLElement, control: HTMLElement) {
  if (control === scope || isProvisional) return;
  const isOnCard = control.closest('[data-passing]') !== null;
  lastFocus.set(scope, { control, box: boxOf(control), isOnCard });
}

/** Remembers the focused control. Moves the focus back if it has left the top scope. */
export function onFocusIn({ target }: FocusEvent) {
  const scope = activeScope();
  if (!scope.contains(target as HTMLElement)) return focusScope(scope);
  reportFocus(scope, target as HTMLElement);
  remember(scope, target as HTMLElement);
}

/** Remembers where the focused control is now, since the next key may remove the control. */
export function rememberFocused() {
  const scope = activeScope();
  const focused = document.activeElement as HTMLElement;
  if (scope.contains(focused)) remember(scope, focused);
}

/** The control that lost the focus last, without another one getting it. */
let lostControl: EventTarget | null;

/** On a TV, another control gets the focus if the focused one stays disabled or hidden. */
export function onFocusOut({ target, relatedTarget }: FocusEvent) {
  if (relatedTarget || !isTv.value) return;
  lostControl = target;
  const isLost = () => lostControl === target && document.activeElement === document.body;
  clock.after(DISABLED_GRACE_MS, () => isLost() && updateFocus());
}

/**
 * An embedded page behind the top scope loses the focus again, because it could read what the user types. On a TV, each
 * embedded page does, because no key leads out of it. A page with `data-takes-keys` in the top scope keeps the focus and
 * returns it itself.
 */
export function onBlur() {
  clock.after(0, () => {
    const embedded = document.activeElement;
    if (!embedded?.matches('iframe')) return;
    const scope = activeScope();
    const mayKeepFocus = scope.contains(embedded) && (!isTv.value || embedded.matches('[data-takes-keys]'));
    if (!mayKeepFocus) focusScope(scope);
  });
}

/** The user has pressed something, so the focus stays where it is. */
export function keepFocus() {
  isProvisional = false;
}
