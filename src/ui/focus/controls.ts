import { isTv } from '../../core/screen';
import type { Box } from './nearest';

const CONTROLS = 'button, a[href], input, textarea, select, [tabindex], [contenteditable]';
/** Selects everything that users type into. */
export const TEXT_FIELD =
  'input:not([type=checkbox], [type=radio], [type=range], [type=file]), textarea, [contenteditable]';
export const MULTI_LINE = 'textarea, [contenteditable]';

/**
 * Returns the scope that has the focus and gets the keys: the last visible element with `data-scope` in the document.
 * Pages, panels, dialogs and menus are scopes.
 */
export function activeScope(): HTMLElement {
  const scopes = document.querySelectorAll<HTMLElement>('[data-scope]');
  for (let at = scopes.length - 1; at >= 0; at--)
    if (!scopes[at]?.closest('[hidden]')) return scopes[at] as HTMLElement;
  return document.body;
}

/** Links within an editable text don't take the focus. */
const takesFocus = (control: HTMLElement) =>
  control.isContentEditable ? control.matches('[contenteditable]') : control.tabIndex >= 0;

/** Whether a control is visible, enabled and able to take the focus. */
export const isFocusable = (control: HTMLElement) =>
  control.isConnected &&
  takesFocus(control) &&
  !control.matches(':disabled') &&
  !control.closest('[aria-hidden=true]') &&
  control.getClientRects().length > 0 &&
  getComputedStyle(control).visibility !== 'hidden';

/** Returns the position on the screen. Before Chromium 128, `getBoundingClientRect` ignored the CSS property `zoom`. */
export function boxOf(control: Element): Box {
  const { left, top, right, bottom } = control.getBoundingClientRect();
  const zoomed = 'currentCSSZoom' in Element.prototype ? null : control.closest('[data-zoomed]');
  const zoom = zoomed ? Number(getComputedStyle(zoomed).getPropertyValue('zoom')) || 1 : 1;
  return { left: left * zoom, top: top * zoom, right: right * zoom, bottom: bottom * zoom };
}

/** Returns the controls of a part of the page that can take the focus. */
export const controlsOf = (part: Element) =>
  [...part.querySelectorAll<HTMLElement>(CONTROLS)].filter(isFocusable);

/** Keeps the on-screen keyboard closed while a field has the focus. */
function suppressKeyboard(field: HTMLElement) {
  const { inputMode } = field;
  field.inputMode = 'none';
  field.addEventListener('blur', () => Object.assign(field, { inputMode }), { once: true });
}

/** Focuses a control and scrolls it into view. On a TV, a text field opens the keyboard only after Enter. */
export function focusOn(control: HTMLElement) {
  if (isTv.value && control.matches(TEXT_FIELD) && control !== document.activeElement)
    suppressKeyboard(control);
  if (!control.matches('[data-scope]')) control.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  control.focus({ preventScroll: true });
}
