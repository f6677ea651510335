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

/** A user who changes a text, even by voice or from the clipboard, has seen the page. So the next Enter counts. */
function onInput({ target }: Event) {
  const control = target as Element;
  if (!control.matches(TEXT_FIELD)) return noteChangedAction();
  noteTextChange(control);
  keepFocus();
  markSeen();
}

/**
 * Moves the focus by arrow keys and keeps it in the top scope: the last visible element with `data-scope` in the
 * document. A new scope gets the focus. When it closes, the scope behind it gets the focus back. To handle an arrow key
 * itself, a control calls `preventDefault`.
 */
export function manageFocus(abortSignal?: AbortSignal) {
  const options = { signal: abortSignal };
  const captureOptions = { capture: true, signal: abortSignal };
  document.addEventListener('keydown', onKeyDown, options);
  document.addEventListener('pointerdown', onPointerDown, captureOptions);
  document.addEventListener('input', onInput, options);
  document.addEventListener('click', onClick, captureOptions);
  for (const type of ['keydown', 'pointerdown'] as const)
    document.addEventListener(type, toggleFocusFrame, captureOptions);
  for (const type of ['keydown', 'click'] as const)
    document.addEventListener(type, notePress, captureOptions);

  // Reports if the focused switch has changed by itself. If the user has turned it, `clicks.ts` ignores a quick second
  // press instead.
  const switchChanges = new MutationObserver(() => isHandlingPress() || noteChangedAction());
  const observeSwitch = ({ target }: FocusEvent) => {
    switchChanges.disconnect();
    switchChanges.observe(target as Element, { attributeFilter: switchAttributesOf(target as Element) });
  };
  document.addEventListener('focusin', observeSwitch, options);
  document.addEventListener('focusin', onFocusIn, options);
  document.addEventListener('focusout', onFocusOut, options);
  window.addEventListener('blur', onBlur, options);

  /**
   * The scheduled update of the focus. There is at most one per frame, because searching the document needs a layout.
   */
  let pendingFrame = 0;
  const updateNow = () => {
    cancelAnimationFrame(pendingFrame);
    pendingFrame = 0;
    updateFocus();
  };
  const documentChanges = new MutationObserver(() => {
    pendingFrame ||= requestAnimationFrame(updateNow);
  });
  const onKeyDownEarly = (event: KeyboardEvent) => {
    const { activeElement: before } = document;
    // A key goes to the control that should have the focus, so a pending update can't wait for the next frame.
    if (pendingFrame) updateNow();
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
  document.addEventListener('keydown', onKeyDownEarly, captureOptions);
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
