import { isTv } from '../../core/screen';
import type { Box } from './nearest';

const CONTROLS = 'button, a[href], input, textarea, select, [tabindex], [contenteditable]';
/** What people type into. */
export const TEXT =
  'input:not([type=checkbox], [type=radio], [type=range], [type=file]), textarea, [contenteditable]';
export const MANY_LINES = 'textarea, [contenteditable]';

/** Where the focus and the keys are now: of all visible scopes the last in the document. */
export function activeScope(): HTMLElement {
  const scopes = document.querySelectorAll<HTMLElement>('[data-scope]');
  for (let at = scopes.length - 1; at >= 0; at--)
    if (!scopes[at]?.closest('[hidden]')) return scopes[at] as HTMLElement;
  return document.body;
}

/** Links in a text that is being written are a part of it. */
const takesFocus = (control: HTMLElement) =>
  control.isContentEditable ? control.matches('[contenteditable]') : control.tabIndex >= 0;

/** Whether people can get to a control now. */
export const reachable = (control: HTMLElement) =>
  control.isConnected &&
  takesFocus(control) &&
  !control.matches(':disabled') &&
  !control.closest('[aria-hidden=true]') &&
  control.getClientRects().length > 0 &&
  getComputedStyle(control).visibility !== 'hidden';

/** Where a control is on the screen. Before Chromium 128 what is zoomed tells that in lengths of its own. */
export function placeOf(control: Element): Box {
  const { left, top, right, bottom } = control.getBoundingClientRect();
  const zoomed = 'currentCSSZoom' in Element.prototype ? null : control.closest('[data-zoomed]');
  const zoom = zoomed ? Number(getComputedStyle(zoomed).getPropertyValue('zoom')) || 1 : 1;
  return { left: left * zoom, top: top * zoom, right: right * zoom, bottom: bottom * zoom };
}

export const controlsOf = (scope: Element) =>
  [...scope.querySelectorAll<HTMLElement>(CONTROLS)].filter(reachable);

function keepKeyboardShut(field: HTMLElement) {
  const { inputMode } = field;
  field.inputMode = 'none';
  field.addEventListener('blur', () => Object.assign(field, { inputMode }), { once: true });
}

/** Gives the focus to a control and brings it into sight. On a TV a text field opens its keyboard only later. */
export function focusOn(control: HTMLElement) {
  if (isTv.value && control.matches(TEXT) && control !== document.activeElement) keepKeyboardShut(control);
  if (!control.matches('[data-scope]')) control.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  control.focus({ preventScroll: true });
}
