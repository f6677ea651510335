import { isMistaken, onKey } from './arrowKeys';
import { TEXT } from './controls';
import './focus.css';
import { onBlur, onClick, onFocus, onFocusOut, rememberFocused, settle, stayHere } from './scopes';
import { wasSeen } from './sight';

/** Whoever moves by keys has to see where the focus is; typing alone is no moving. */
function showByKeys(event: KeyboardEvent | PointerEvent) {
  const moves = 'key' in event && /^(Tab|Arrow)/.test(event.key);
  if (moves || event.type === 'pointerdown') document.documentElement.toggleAttribute('data-by-keys', moves);
}

/** Whoever writes has looked, also by voice or from the clipboard. */
const onInput = ({ target }: Event) => (target as Element).matches(TEXT) && wasSeen();

/**
 * Moves the focus by the arrow keys to the nearest control, and keeps it in the scope on top: of all visible
 * elements with `data-scope` the last in the document. A new one takes the focus (`data-autofocus` says where), and
 * the one below gets it back. A control that needs an arrow key itself prevents the key's default.
 */
export function steerFocus(signal?: AbortSignal) {
  document.addEventListener('keydown', onKey, { signal });
  document.addEventListener('pointerdown', wasSeen, { signal });
  document.addEventListener('pointerdown', stayHere, { signal });
  document.addEventListener('input', onInput, { signal });
  document.addEventListener('click', onClick, { capture: true, signal });
  for (const event of ['keydown', 'pointerdown'] as const)
    document.addEventListener(event, showByKeys, { capture: true, signal });
  document.addEventListener('focusin', onFocus, { signal });
  document.addEventListener('focusout', onFocusOut, { signal });
  window.addEventListener('blur', onBlur, { signal });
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
    if (event.key !== 'Enter') wasSeen();
    rememberFocused();
    if (isMistaken(event)) {
      event.preventDefault();
      event.stopPropagation();
    } else if (before !== document.activeElement) {
      event.stopPropagation();
      onKey(event);
    }
  };
  document.addEventListener('keydown', onKeyAhead, { capture: true, signal });
  changes.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'data-scope'],
  });
  signal?.addEventListener('abort', () => changes.disconnect());
  settle();
}
