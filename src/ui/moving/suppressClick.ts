/**
 * Ignores the click that the browser sends after a drag, wherever the pointer is released. Clicks by keys still count.
 */
export function suppressClick() {
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  window.addEventListener('click', (event) => event.detail && event.stopPropagation(), options);
  window.addEventListener('pointerdown', () => listeners.abort(), options);
}
