import { isMistaken, noteWriting, onKey } from './arrowKeys';
import { onClick, onPointerDown, switchAttributesOf } from './clicks';
import { TEXT } from './controls';
import './focus.css';
import { isHandlingPress, notePress } from './press';
import { keepFocus, onBlur, onFocus, onFocusOut, rememberFocused, retryFocus, settle } from './scopes';
import { markSeen, noteChangedAction } from './sight';

/** Whoever moves by keys has to see where the focus is; typing alone is no moving. */
function showByKeys(event: KeyboardEvent | PointerEvent) {
  const moves = 'key' in event && /^(Tab|Arrow)/.test(event.key);
  if (moves || event.type === 'pointerdown') document.documentElement.toggleAttribute('data-by-keys', moves);
}

/** Whoever writes has looked, also by voice or from the clipboard; what was ticked is another thing to press. */
function onInput({ target }: Event) {
  const control = target as Element;
  if (!control.matches(TEXT)) return noteChangedAction();
  noteWriting(control);
  keepFocus();
  markSeen();
}

/**
 * Moves the focus by the arrow keys to the nearest control, and keeps it in the scope on top: of all visible
 * elements with `data-scope` the last in the document. A new one takes the focus (`data-autofocus` says where), and
 * the one below gets it back. A control that needs an arrow key itself prevents the key's default.
 */
export function steerFocus(abortSignal?: AbortSignal) {
  document.addEventListener('keydown', onKey, { signal: abortSignal });
  document.addEventListener('pointerdown', onPointerDown, { capture: true, signal: abortSignal });
  document.addEventListener('input', onInput, { signal: abortSignal });
  document.addEventListener('click', onClick, { capture: true, signal: abortSignal });
  for (const event of ['keydown', 'pointerdown'] as const)
    document.addEventListener(event, showByKeys, { capture: true, signal: abortSignal });
  for (const event of ['keydown', 'click'] as const)
    document.addEventListener(event, notePress, { capture: true, signal: abortSignal });
  // `clicks.ts` handles a switch that the user has just turned.
  const switchChanges = new MutationObserver(() => isHandlingPress() || noteChangedAction());
  const observeSwitch = ({ target }: FocusEvent) => {
    switchChanges.disconnect();
    switchChanges.observe(target as Element, { attributeFilter: switchAttributesOf(target as Element) });
  };
  document.addEventListener('focusin', observeSwitch, { signal: abortSignal });
  document.addEventListener('focusin', onFocus, { signal: abortSignal });
  document.addEventListener('focusout', onFocusOut, { signal: abortSignal });
  window.addEventListener('blur', onBlur, { signal: abortSignal });
  /** What changes before the next frame is one change: to look at every page costs a layout. */
  let frame = 0;
  const settleNow = () => {
    cancelAnimationFrame(frame);
    frame = 0;
    settle();
  };
  const changes = new MutationObserver(() => {
    frame ||= requestAnimationFrame(settleNow);
  });
  const onKeyAhead = (event: KeyboardEvent) => {
    const { activeElement: before } = document;
    // A key can't wait so long, and is not for what had the focus before.
    if (frame) settleNow();
    if (event.key === 'Enter') retryFocus();
    rememberFocused();
    if (isMistaken(event)) {
      event.preventDefault();
      event.stopPropagation();
    } else if (before !== document.activeElement) {
      event.stopPropagation();
      onKey(event);
    }
  };
  document.addEventListener('keydown', onKeyAhead, { capture: true, signal: abortSignal });
  changes.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'data-scope'],
  });
  abortSignal?.addEventListener('abort', () => {
    changes.disconnect();
    switchChanges.disconnect();
  });
  settle();
}
