import { noteTextChange, onKeyDown, shouldIgnoreKey } from './arrowKeys';
import { onClick, onPointerDown, switchAttributesOf } from './clicks';
import { TEXT_FIELD } from './controls';
import './focus.css';
import { isHandlingPress, notePress } from './press';
import { markSeen, noteChangedAction } from './reactionTime';
import { keepFocus, onBlur, onFocusIn, onFocusOut, rememberFocused, retryFocus, updateFocus } from './scopes';

/** Shows the focus frame to users who move by keys. Typing doesn't count as moving. */
function toggleFocusFrame(event: KeyboardEvent | PointerEvent) {
  const movesByKey = 'key' in event && /^(Tab|Arrow)/.test(event.key);
  if (movesByKey || event.type === 'pointerdown')
    document.documentElement.toggleAttribute('data-by-keys', movesByKey);
}

/** A user who changes a text has seen the page, also by voice or from the clipboard. */
function onInput({ target }: Event) {
  const control = target as Element;
  if (!control.matches(TEXT_FIELD)) return noteChangedAction();
  noteTextChange(control);
  keepFocus();
  markSeen();
}

/**
 * Moves the focus by arrow keys and keeps it in the top scope: the last visible element with `data-scope` in the
 * document. A new scope gets the focus, and the scope below gets it back later. To handle an arrow key itself, a
 * control calls `preventDefault`.
 */
export function manageFocus(abortSignal?: AbortSignal) {
  const options = { signal: abortSignal };
  const early = { capture: true, signal: abortSignal };
  document.addEventListener('keydown', onKeyDown, options);
  document.addEventListener('pointerdown', onPointerDown, early);
  document.addEventListener('input', onInput, options);
  document.addEventListener('click', onClick, early);
  for (const type of ['keydown', 'pointerdown'] as const)
    document.addEventListener(type, toggleFocusFrame, early);
  for (const type of ['keydown', 'click'] as const) document.addEventListener(type, notePress, early);

  // `clicks.ts` handles a switch that the user has just turned.
  const switchChanges = new MutationObserver(() => isHandlingPress() || noteChangedAction());
  const observeSwitch = ({ target }: FocusEvent) => {
    switchChanges.disconnect();
    switchChanges.observe(target as Element, { attributeFilter: switchAttributesOf(target as Element) });
  };
  document.addEventListener('focusin', observeSwitch, options);
  document.addEventListener('focusin', onFocusIn, options);
  document.addEventListener('focusout', onFocusOut, options);
  window.addEventListener('blur', onBlur, options);

  /** Updates the focus once per frame, because searching the document needs a layout. */
  let frame = 0;
  const updateNow = () => {
    cancelAnimationFrame(frame);
    frame = 0;
    updateFocus();
  };
  const documentChanges = new MutationObserver(() => {
    frame ||= requestAnimationFrame(updateNow);
  });
  const onKeyDownEarly = (event: KeyboardEvent) => {
    const { activeElement: before } = document;
    // A key goes to the control that should have the focus, so a pending update can't wait for the next frame.
    if (frame) updateNow();
    if (event.key === 'Enter') retryFocus();
    rememberFocused();
    if (shouldIgnoreKey(event)) {
      event.preventDefault();
      event.stopPropagation();
    } else if (before !== document.activeElement) {
      event.stopPropagation();
      onKeyDown(event);
    }
  };
  document.addEventListener('keydown', onKeyDownEarly, early);
  documentChanges.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'data-scope'],
  });
  abortSignal?.addEventListener('abort', () => {
    documentChanges.disconnect();
    switchChanges.disconnect();
  });
  updateFocus();
}
